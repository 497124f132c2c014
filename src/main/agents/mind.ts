import { join } from 'node:path'
import type { MindAgent, MindReport } from '../../shared/agents/mind.ts'
import { isRecord, record, records, textList } from '../../shared/values.ts'
import { agentFolder, cleanAgentId } from './core-agents.ts'
import { latestMindForAgent, readMindCards } from './mind-cards.ts'
import { readRegistry, registeredAgents, withTexts } from './registry.ts'

/** The Core's operating model. Fails when its registry can't be read. */
export async function readMind(coreRoot: string): Promise<MindReport> {
  const registry = readRegistry(coreRoot)
  const shared = await readMindCards(join(coreRoot, 'orrelin-mind', 'cards'))
  const agents: MindAgent[] = []
  for (const agent of registeredAgents(registry)) {
    const folder = agentFolder(coreRoot, cleanAgentId(agent.id))
    const own = await readMindCards(join(folder, 'memory'))
    agents.push({ ...agent, mind: latestMindForAgent([...shared, ...own], agent.id) })
  }
  return {
    agents,
    branches: Object.fromEntries(
      Object.entries(record(registry.branches))
        .filter(([, branch]) => isRecord(branch))
        .map(([key, branch]) => [key, withTexts(record(branch), ['label', 'desc', 'kind'])]),
    ),
    humanGates: textList(registry.humanGates),
    openDecisions: records(registry.openDecisions).map((entry) => withTexts(entry, ['id', 'q'])),
  }
}
