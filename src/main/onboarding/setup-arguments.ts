import { CHAT_FAST_MODEL, isolationArguments } from '../conversations/backends/claude.ts'

/**
 * Nobody watches this run, and what the folder holds may be a stranger's: it edits files of the
 * folder alone and starts only programs that can't change anything. No `git`, whose settings in the
 * folder can name programs to run.
 */
const TOOLS = 'Read,Glob,Grep,Bash,Write,Edit'
const ALLOWED_TOOLS = [
  ...['Read', 'Glob', 'Grep'],
  ...['Bash(ls:*)', 'Bash(pwd)', 'Bash(date:*)'],
  ...['Write', 'Edit'],
]

/** For a run without a screen. `--allowedTools` takes every argument after it, so it comes last. */
export function setupStreamArguments(prompt: string, credentialsFolder: string): string[] {
  return [
    ...['--print', '--output-format', 'stream-json', '--verbose'],
    ...['--permission-mode', 'acceptEdits'],
    ...isolationArguments(credentialsFolder, { blockWritesOutsideWorkingDirectories: true }),
    ...['--tools', TOOLS],
    ...['--model', CHAT_FAST_MODEL],
    prompt,
    ...['--allowedTools', ...ALLOWED_TOOLS],
  ]
}

/** For a run in a terminal, where the operator answers the program's questions. */
export function setupTerminalArguments(prompt: string): string[] {
  return [
    ...['--setting-sources', 'user'],
    // `--mcp-config` takes all arguments up to the next option: one has to stand before the prompt.
    ...['--mcp-config', '{"mcpServers":{}}', '--strict-mcp-config'],
    prompt,
  ]
}
