import type { TerminalExecPreset } from '../terminals/agent-presets.ts'

/** What a page may send, and what the main process holds it to. */

export const CHAT_BACKEND_CHAIN = [
  'claude',
  'codex',
  'kimi',
] as const satisfies TerminalExecPreset[]
/** A coding-agent program that can answer, in the order in which they are tried. */
export type ChatBackend = (typeof CHAT_BACKEND_CHAIN)[number]

/** An agent id also names a folder of the Core, so it stays one plain path segment. */
export const CHAT_AGENT_ID_RE = /^[a-z][a-z0-9-]{0,23}$/

/** The page chooses this id, so that it can listen and cancel before the first answer. */
export const CHAT_REQUEST_ID_RE = /^[A-Za-z0-9][A-Za-z0-9_-]{7,127}$/

/** Longer messages are cut. */
export const CHAT_PROMPT_MAX_CHARS = 32_000
/** Longer briefs are refused: the operator read the whole text, so no part of it may go missing. */
export const AGENT_WORK_BRIEF_MAX_CHARS = 16_000
