import { counted } from '../../../shared/counted.ts'
import { RelativeAge } from '../../widgets/RelativeAge.tsx'
import { type TitledItem, TitledItemList } from '../../widgets/TitledItemList.tsx'
import { useAgentsState } from '../agents-context.ts'
import type { AgentProbeStatus } from '../core-link/core-status.ts'
import type { RosterCardProps } from './card-props.ts'

/** Which file each flag of a card was read from. */
export function AgentSources(props: RosterCardProps) {
  const probe = useAgentsState((state) => state.probe)
  return <TitledItemList items={sources(props, probe)} />
}

function sources({ agent, entry, stats, liveCount }: RosterCardProps, probe: AgentProbeStatus) {
  const { id, name } = agent
  const rows: TitledItem[] = [registrySource({ agent, entry }, probe)]
  if (agent.registryOnly) {
    rows.push({
      title: 'Registry-defined',
      body: "No bundled persona template — defined entirely by your Core's registry. Sessions, skills, and chat all work by id.",
    })
  }
  if (entry?.mind?.title) {
    const { title, type, ts } = entry.mind
    rows.push({
      title: 'Latest mind card',
      body: (
        <>
          "{title}" · {type || 'card'} · {ts ? <RelativeAge time={ts} /> : 'saved'} — read from
          orrelin-mind/cards/ (or agents/{id}/memory/).
        </>
      ),
    })
  }
  if (stats) {
    const failures = stats.failCount > 0 ? ` — ${stats.failCount} exited non-zero` : ''
    rows.push({
      title: 'Sessions',
      body: `${counted(stats.count, 'scrubbed chat transcript')} in orrelin-mind/runtime/sessions/${failures}.`,
    })
  }
  if (liveCount > 0) {
    rows.push({
      title: 'Automations',
      body: `${counted(liveCount, 'live job')} owned by ${name} — read from orrelin-mind/automations/inventory.json (the Core's audited inventory).`,
    })
  }
  return rows
}

function registrySource(
  { agent, entry }: Pick<RosterCardProps, 'agent' | 'entry'>,
  { registryOk, registryError }: AgentProbeStatus,
) {
  const { id, name } = agent
  if (entry) {
    const owns = entry.owns ? ` · owns: ${entry.owns}` : ''
    return {
      title: 'Core registry',
      body: `Read from agents/registry.json — raw status: ${entry.status || '(unset)'}${owns}`,
    }
  }
  if (registryOk === null) {
    return { title: 'Registry', body: 'Still checking agents/registry.json…' }
  }
  if (registryOk) {
    return {
      title: 'Preview persona',
      body: `${name} ships with the app, but this Core's agents/registry.json has no ${id} entry — nothing on this Core runs it yet. Chat, skills, and sessions resolve by id once the Core carries them.`,
    }
  }
  return {
    title: 'Registry unreadable',
    body: registryError || 'agents/registry.json could not be read from the connected Core.',
  }
}
