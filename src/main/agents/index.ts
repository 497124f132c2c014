import type { Handlers } from '../application/handlers.ts'
import { resolveClaudeBin } from './agent-programs.ts'
import { checkReadiness, claudeAuthStatus } from './claude-status.ts'

export function agentHandlers(): Handlers<'kelvo:checkReadiness' | 'kelvo:claudeAuthStatus'> {
  return {
    'kelvo:checkReadiness': () => checkReadiness(resolveClaudeBin),
    'kelvo:claudeAuthStatus': () => claudeAuthStatus(resolveClaudeBin),
  }
}
