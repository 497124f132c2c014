import { parseRecord } from '../../../shared/values.ts'
import { realPathOrSame } from '../../workspaces/path-boundary.ts'
import { type ChatBackendAdapter, promptWithTalk, textArgument } from './backend.ts'

export const CHAT_FAST_MODEL = 'claude-sonnet-4-6'
/** These only read. Changes belong in the terminal, where the operator answers `claude`'s questions. */
const CHAT_ALLOWED_TOOLS = 'Read,Grep,Glob'
/** `--allowedTools` alone isn't enough: the operator's settings may let other tools pass unasked. */
export const READ_ONLY_ARGUMENTS = [
  ...['--tools', CHAT_ALLOWED_TOOLS],
  ...['--allowedTools', CHAT_ALLOWED_TOOLS],
]
export const CLAUDE_SESSION_ID_RE = /^[A-Za-z0-9][A-Za-z0-9-]{7,63}$/

/** A connected folder may hold a stranger's settings, hooks and tool servers: none of them load. */
export const OPERATORS_SETTINGS = [
  '--setting-sources',
  'user',
  '--strict-mcp-config',
  '--mcp-config',
  '{"mcpServers":{}}',
]

/**
 * For agents that read unasked: what they find in a folder may ask them for secrets, so they can't
 * open the folder that holds those.
 */
export function isolationArguments(credentialsFolder: string, permissions = {}): string[] {
  const folders = new Set([credentialsFolder, realPathOrSame(credentialsFolder)])
  const deny = [...folders].map((folder) => `Read(${absolutePattern(folder)}/**)`)
  const settings = { permissions: { ...permissions, deny } }
  return [...OPERATORS_SETTINGS, '--settings', JSON.stringify(settings)]
}

/** In a permission rule, two slashes begin an absolute path, and Windows drives are folders. */
function absolutePattern(folder: string): string {
  const path = folder
    .replace(/^([A-Za-z]):/, (_colon, drive: string) => `/${drive.toLowerCase()}`)
    .replaceAll('\\', '/')
  return `/${path.replace(/[*?[\]]/g, '\\$&')}`
}

/** `claude` prints events in the form that the page reads: they pass through as they are. */
export const claudeAdapter: ChatBackendAdapter = {
  label: 'Claude',
  captureCap: 2 * 1024 * 1024,
  command(turn, { credentialsFolder }) {
    const { persona, sessionId } = turn
    const resuming = CLAUDE_SESSION_ID_RE.test(sessionId)
    return {
      args: [
        '-p',
        ...isolationArguments(credentialsFolder),
        ...['--model', CHAT_FAST_MODEL],
        ...['--output-format', 'stream-json', '--include-partial-messages', '--verbose'],
        ...READ_ONLY_ARGUMENTS,
        ...['--append-system-prompt', textArgument(persona)],
        ...(resuming ? ['--resume', sessionId] : []),
      ],
      // Not an argument: those show in the list of processes.
      input: promptWithTalk(turn, resuming),
      command: `claude -p (stream-json, ${CHAT_FAST_MODEL}, tools: ${CHAT_ALLOWED_TOOLS})`,
      resuming,
      resumeDropped: sessionId !== '' && !resuming,
    }
  },
  createTranslator: ({ emit }) => ({
    start() {},
    feedLine(line) {
      const event = parseRecord(line)
      if (typeof event?.type !== 'string') return
      // `claude` tells an API error as if it were a reply, and once more as the outcome.
      const isReply = event.is_api_error_message !== true
      emit(isReply ? { ...event, type: event.type } : { type: 'backend_activity' })
    },
    onClose() {},
  }),
}
