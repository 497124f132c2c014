import { expect, it, onTestFinished, vi } from 'vitest'
import { startGoogleStandIn } from '../../../stand-ins/google.ts'
import { temporaryFolder } from '../application/test-folder.ts'

vi.mock('../workspaces/keychain.ts', () => ({ keychainEncryption: async () => null }))

it('reads the open tasks of the lists that the site names, the most urgent first', async () => {
  const google = await startGoogleStandIn()
  onTestFinished(google.stop)
  google.answers.set('GET /tasks/v1/lists/team/tasks', {
    items: [
      { id: 'a', title: ' Some day ' },
      { id: 'b', title: 'Late', due: '2020-01-01T00:00:00.000Z' },
    ],
  })
  google.answers.set('PATCH /tasks/v1/lists/team/tasks/b', {})
  const site = { gtasksLists: [{ id: 'team', label: 'Team' }] }
  const folder = temporaryFolder({
    'orrelin-mind/runtime/site-config.json': JSON.stringify(site),
    'credentials.json': '{"tasks": {"clientId": "id", "clientSecret": "secret"}}',
    'google-tasks-token.json': '{"refresh_token": "again"}',
  })
  vi.stubEnv('ORRELIN_GOOGLE_API', google.address)
  vi.stubEnv('ORRELIN_CORE', folder)
  vi.stubEnv('ORRELIN_CREDS_DIR', temporaryFolder())
  onTestFinished(() => void vi.unstubAllEnvs())

  const { completeGoogleTask, fetchGoogleTasks } = await import('./google-tasks.ts')
  expect(await fetchGoogleTasks()).toMatchObject({
    status: 'ok',
    items: [
      { id: 'b', list: 'Team', tier: 'overdue', status: 'needsAction' },
      { id: 'a', title: 'Some day', tier: 'upcoming', due: null },
    ],
  })
  expect(await completeGoogleTask('team', 'b')).toMatchObject({ ok: true })
})
