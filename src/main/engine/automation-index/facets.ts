import type { RelatedFileKind } from '../../../shared/operations/model.ts'
import type { AutomationFacet, ScheduleItem } from '../../../shared/operations/types.ts'
import type { SiteConfig } from '../../application/core/site-config.ts'

const BACKGROUND_WORDS = /launchagent|plist|cron|daily|weekly|hourly|every /
const GIT_WORDS = /push|pull|ff-only|origin\/main|auto-deploy|sync(?:ed)? with git/

/** What kind of job an automation is, as far as its text and files show. */
export function classifyFacets(
  item: ScheduleItem,
  runPreview: string,
  fileKinds: ReadonlySet<RelatedFileKind>,
  site: Readonly<SiteConfig>,
): AutomationFacet[] {
  const text = [item.name, item.schedule, item.purpose, runPreview].join(' ').toLowerCase()
  const isRemote = site.remoteHostHints.some(
    (hint) => typeof hint === 'string' && hint !== '' && text.includes(hint),
  )
  const facets: [applies: boolean, id: string, label: string, source: string][] = [
    [item.kind !== 'manual', 'scheduled-job', 'Scheduled job', 'AUTOMATIONS.md schedule'],
    [
      fileKinds.has('plist') || BACKGROUND_WORDS.test(text),
      'background-job',
      'Background job',
      'schedule/plist evidence',
    ],
    [isRemote, 'remote-runtime', site.remoteRuntimeFacetLabel, 'automation host evidence'],
    [GIT_WORDS.test(text), 'git-sync', 'Git sync path', 'automation purpose'],
    [fileKinds.has('source'), 'source-linked', 'Source linked', 'dependency index'],
    [fileKinds.has('log'), 'log-linked', 'Log linked', 'dependency index'],
  ]
  return facets.flatMap(([applies, id, label, source]) => (applies ? { id, label, source } : []))
}
