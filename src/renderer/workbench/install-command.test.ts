import { expect, test, vi } from 'vitest'
import { installedProgram } from './install-command.ts'

vi.mock('../bridge.ts', () => ({ kelvoOS: {} }))

test.each([
  ['npm i -g --prefix ~/.local agent', '~/.local/bin/agent'],
  ['/home/ada/.local/bin/agent', '~/.local/bin/agent'],
  ['/home/ada/.local/share/nodes/22/bin/agent', 'agent'],
  ['npm i -g agent', 'agent'],
])('a terminal that was open before %s starts it with %s', (place, typed) => {
  expect(installedProgram('agent', place)).toBe(typed)
})
