import { expect, test } from 'vitest'
import { agentWait } from './agent-wait.ts'

const RULE = '─'.repeat(20)

test.each([
  ['its prompt', [RULE, '❯ ', RULE, '  ⏵⏵ accept edits on · esc to interrupt'], 'prompt'],
  [
    'a text of several lines in it',
    [' esc to cancel', `${RULE} shop ─`, '❯ Buy', '  clay', RULE],
    'prompt',
  ],
  [
    'whether it can trust the folder',
    [RULE, ' Trust this folder?', ' ❯ No, exit', '   Yes', ' enter to confirm · esc to cancel'],
    'question',
  ],
  [
    'leave to run a command, in a narrow panel',
    ['❯ Go on', RULE, ' Do you want to proceed?', ' ❯ 1. Yes', ' tab to amend · esc to', ' cancel'],
    'question',
  ],
  ['nothing yet', ['$ claude', ''], null],
])('an agent waits for %s', (_name, lines, wait) => {
  expect(agentWait(lines.join('\n'))).toBe(wait)
})
