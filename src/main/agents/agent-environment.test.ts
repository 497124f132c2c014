import { expect, test } from 'vitest'
import { scrubChatEnv, withProgramPath } from './agent-environment.ts'

test('an agent finds what it needs: beside itself, then where the terminal looks, never in the folder', async () => {
  const shellPath = async () => ['/opt/node/bin', 'node_modules/.bin', '/usr/bin']
  const environment = { PATH: '.:/usr/bin:/bin' }
  expect(await withProgramPath('/opt/agent/claude', environment, shellPath)).toEqual({
    PATH: '/opt/agent:/opt/node/bin:/usr/bin:/bin',
  })
})

test('an agent runs on the sign-in of its operator', () => {
  const kept = { HOME: '/home/ada', ANTHROPIC_LOG: 'x', AWS_PAGER: 'less' }
  const switches = {
    CLAUDE_CODE_USE_BEDROCK: '1',
    anthropic_base_url: 'x',
    AWS_REGION: 'x',
    Vertex: '',
  }
  expect(scrubChatEnv({ ...kept, ...switches, SHOP_TOKEN: 'x' })).toEqual(kept)
})
