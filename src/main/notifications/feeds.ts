import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { CORE_INBOX_ID } from '../../shared/notifications/types.ts'
import { distinctName } from '../../shared/workspaces/distinct-name.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import { isInPlace, LAYER_DIR } from '../workspaces/layer-folder.ts'
import { realPathForGuard } from '../workspaces/path-boundary.ts'

export interface ConnectedFolder {
  id: string
  name: string
  path: string
}

export interface Feed {
  workspaceId: string
  workspaceName: string
  /** Nothing outside this folder is read for the feed. */
  root: string
  file: string
  resolutionsFile: string
  /** Null when the feed's rows never wait for an approval record. */
  approvalsFolder: string | null
}

export function coreInboxFolder(coreRoot: string): string {
  return join(coreRoot, 'orrelin-mind', 'runtime', 'inbox')
}

export function layerFeedFolder(root: string): string {
  return join(root, LAYER_DIR, 'notifications')
}

/**
 * Every feed there is, in reading order. The Core may be connected as a workspace too, and its feed
 * must not be read twice. A feed that leads out of its folder is no feed: whoever prepared that
 * folder would choose what is shown and rewritten.
 */
export function findFeeds(coreRoot: string, workspaces: readonly ConnectedFolder[]): Feed[] {
  const inbox = coreInboxFolder(coreRoot)
  // A link in the place of a connected folder can lead anywhere.
  const there = workspaces.filter(({ path }) => realPathForGuard(path) === path)
  const candidates: Feed[] = [
    ...there.map((folder) => layerFeed(folder.path, folder.id, distinctName(folder, workspaces))),
    {
      workspaceId: CORE_INBOX_ID,
      workspaceName: 'Orrelin Core',
      root: coreRoot,
      file: join(inbox, 'notifications.jsonl'),
      resolutionsFile: join(inbox, 'resolutions.jsonl'),
      approvalsFolder: null,
    },
    layerFeed(coreRoot, BUILTIN_ID, 'Core (built-in)'),
  ]
  const seen = new Set<string>()
  return candidates.flatMap((feed) => {
    if (!existsSync(feed.file) || !isInPlace(feed.root, feed.file)) return []
    const file = realPathForGuard(feed.file)
    if (seen.has(file)) return []
    seen.add(file)
    return [{ ...feed, file }]
  })
}

function layerFeed(root: string, workspaceId: string, workspaceName: string): Feed {
  const folder = layerFeedFolder(root)
  return {
    workspaceId,
    workspaceName,
    root,
    file: join(folder, 'feed.jsonl'),
    resolutionsFile: join(folder, 'resolutions.jsonl'),
    approvalsFolder: join(root, LAYER_DIR, 'approvals'),
  }
}
