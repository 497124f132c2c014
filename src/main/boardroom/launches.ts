import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { BoardroomChatLaunch, BoardroomDebateLaunch } from '../../shared/boardroom/types.ts'
import { shellQuote } from '../../shared/terminals/typed-text.ts'
import { claudeWithPrompt } from '../agents/claude-with-prompt.ts'
import { writeFileAtomically } from '../application/storage/files.ts'

const INQUIRY_MAX_CHARS = 4000
const ISSUE_MAX_CHARS = 1200
/** Prompts hold what the operator asked. */
const OWNER_ONLY = 0o600

interface ChatRequest {
  coreRoot: string
  promptFolder: string
  /** Any text; what remains of it is a plain file name. */
  debateFile: string
  inquiry: string
  now: number
}

/** Writes the session's first prompt to a file, and answers the command that starts it. */
export function boardroomChatLaunch({
  coreRoot,
  promptFolder,
  now,
  ...request
}: ChatRequest): BoardroomChatLaunch {
  const debateFile = request.debateFile.replace(/[^\w.-]/g, '')
  const inquiry = request.inquiry.trim().slice(0, INQUIRY_MAX_CHARS)
  const write = (name: string, content: string) => {
    const file = join(promptFolder, name)
    writeFileAtomically(file, `${content.trim()}\n`, OWNER_ONLY)
    return file
  }
  const tag = debateFile ? debateFile.replace(/\.md$/i, '') : 'latest'
  const promptFile = write(`boardroom-${tag}.md`, boardroomPrompt(debateFile, inquiry))
  return {
    cwd: coreRoot,
    command: claudeWithPrompt(promptFile),
    name: debateFile ? `Boardroom · ${debateFile}` : 'Boardroom',
    promptFile,
    debateFile: debateFile || null,
    inquiryFile: inquiry ? write(`boardroom-inquiry-${now.toString(36)}.md`, inquiry) : null,
  }
}

function boardroomPrompt(debateFile: string, inquiry: string): string {
  const focus = debateFile
    ? `Focus on the boardroom transcript file "${debateFile}" if it exists, then help the operator question the board's reasoning, extract decisions, and turn follow-ups into concrete work.`
    : 'Help the operator talk with the full Orrelin Boardroom, inspect the latest feed/debates, and turn the discussion into decisions and follow-up work.'
  const opening = `The operator's opening message is included below. Treat it as the first user message for this Boardroom session and respond to it before asking follow-up questions.\n\nOperator:\n${inquiry}`
  const rules = [
    'You are Claude Code running inside Orrelin OS Boardroom.',
    'You are helping the operator speak with the Orrelin Boardroom: the 8-agent operating model stored in this Core repo.',
    'Read AGENTS.md, agents/registry.json, orrelin-mind/AUTOMATIONS.md, and relevant orrelin-mind boardroom/feed files before making assertions.',
    'Treat money, credentials, external sends, and judgment calls as human-gated.',
    'Save useful conclusions into Orrelin Mind only when the operator asks you to persist them.',
  ]
  return [rules.join(' '), focus, ...(inquiry ? [opening] : [])].join('  ')
}

/** Fails when there is nothing to debate, or no script for it in the Core. */
export function boardroomDebateLaunch(
  coreRoot: string,
  givenIssue: string,
  queueDiscord: boolean,
): BoardroomDebateLaunch {
  const issue = givenIssue.trim().slice(0, ISSUE_MAX_CHARS)
  if (!issue) throw new Error('Boardroom issue is required')
  const script = join(coreRoot, 'scripts', 'boardroom-debate.sh')
  if (!existsSync(script)) throw new Error('Core boardroom-debate.sh is missing')
  const feedSync = join(coreRoot, 'scripts', 'boardroom-feed-local-sync.js')
  const debate = [
    'bash',
    shellQuote(script),
    shellQuote(typedIssue(issue)),
    queueDiscord ? '--post' : '--no-post',
  ].join(' ')
  return {
    cwd: coreRoot,
    command: existsSync(feedSync) ? `${debate} && node ${shellQuote(feedSync)}` : debate,
    name: queueDiscord ? 'Boardroom Debate + Relay Queue' : 'Boardroom Debate',
    issue,
    queueDiscord,
  }
}

/**
 * Typed into a terminal, a control character would press a key. An issue that begins like an option
 * would be taken for one, such as that to post the outcome.
 */
function typedIssue(issue: string): string {
  const typed = issue.replace(/\p{Cc}/gu, ' ')
  return typed.startsWith('-') ? ` ${typed}` : typed
}
