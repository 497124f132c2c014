import { expect, test } from 'vitest'
import type { ConnectedFolder, WorkspaceRecord } from '../../shared/workspaces/types.ts'
import { activeWorkspace, personaWorkspace } from './workbench-state.ts'

test('personas are named with the folder they work in, which is never the Core while there is one', () => {
  const folders = [null, '/acme/website', '/globex/website'].map(
    (path) =>
      ({ id: `${path}`, name: path ? 'website' : 'Core', path, builtin: !path }) as WorkspaceRecord,
  )
  const named = (activeId: string, workspaces = folders) => {
    const state = { workspaces: { version: 1, activeId, workspaces, forgotten: [] } }
    return [activeWorkspace(state)?.name, personaWorkspace(state)?.name]
  }
  expect(named('null')).toEqual(['Core', 'website (acme)'])
  expect(named('/globex/website')).toEqual(['website (globex)', 'website (globex)'])
  expect(named('null', folders.slice(0, 1))).toEqual(['Core', undefined])
  const [core, acme, globex] = folders as [WorkspaceRecord, ConnectedFolder, WorkspaceRecord]
  const away = [core, { ...acme, state: 'missing' as const }, globex]
  expect(named('null', away)).toEqual(['Core', undefined])
  expect(named(acme.id, away)).toEqual(['website (acme)', 'website (acme)'])
})
