import { join } from 'node:path'
import type { AgentChatLaunch, AgentMemoryFile } from '../../shared/agents/core-agents.ts'
import { compareText } from '../../shared/compare.ts'
import { cutText } from '../../shared/cut-text.ts'
import { isTypeable } from '../../shared/terminals/typed-text.ts'
import { errorMessage, record, text } from '../../shared/values.ts'
import { requireCoreUnlessThere } from '../application/core/resolve-core.ts'
import { defaultShell } from '../application/programs/processes.ts'
import { readFolder, readText, safeStat } from '../application/storage/files.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { isInsideReal } from '../workspaces/path-boundary.ts'
import { claudeWithPrompt } from './claude-with-prompt.ts'

const MEMORY_FILES = 40
const MEMORY_MAX_CHARS = 200_000

/** Cuts an agent's id down to one plain name, so that none leads out of the folder of agents. */
export function cleanAgentId(agentId: unknown): string {
  return text(agentId).replace(/[^\w-]/g, '')
}

export function agentFolder(coreRoot: string, id: string): string {
  return join(coreRoot, 'agents', id)
}

/** How to start a chat with an agent in a terminal, with the prompt that its settings name. */
export function agentChatLaunch(coreRoot: string, agentId: unknown): AgentChatLaunch {
  const id = cleanAgentId(agentId)
  if (!id) return { ok: false, error: 'no agent id' }
  const cwd = agentFolder(coreRoot, id)
  const file = join(cwd, 'config.json')
  try {
    requireCoreUnlessThere(file, coreRoot)
    const settings = readRegularFileSync(file).toString('utf8')
    const { name, promptSource, backing } = record(JSON.parse(settings))
    const prompt = join(coreRoot, text(promptSource) || text(record(backing).prompt))
    const command = isPrompt(prompt, coreRoot) ? claudeWithPrompt(prompt) : 'claude'
    return { ok: true, cwd, command, name: text(name) || id, shell: defaultShell() }
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT'
    return { ok: false, error: errorMessage(error), ...(isMissing && { code: 'not-provisioned' }) }
  }
}

/** Agents' settings may be anybody's: they must not choose a file outside the Core, nor press keys. */
function isPrompt(file: string, coreRoot: string): boolean {
  return safeStat(file)?.isFile() === true && isInsideReal(file, coreRoot) && isTypeable(file)
}

export function agentMemory(coreRoot: string, id: string): AgentMemoryFile[] {
  const folder = join(agentFolder(coreRoot, id), 'memory')
  return readFolder(folder)
    .filter(({ name }) => name.endsWith('.md'))
    .sort((a, b) => compareText(a.name, b.name))
    .slice(0, MEMORY_FILES)
    .flatMap((entry) => {
      const file = join(folder, entry.name)
      const modified = safeStat(file)?.mtime.toISOString()
      const content = entry.isFile() ? readText(file) : null
      return modified && content !== null
        ? [{ name: entry.name, modified, content: cutText(content, MEMORY_MAX_CHARS) }]
        : []
    })
}
