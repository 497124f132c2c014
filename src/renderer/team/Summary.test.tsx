// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import type { TeamState } from '../../shared/team/types.ts'
import { Summary } from './Summary.tsx'
import { TeamScreenContext } from './screen/team-context.ts'

vi.mock('../bridge.ts', () => ({ kelvoOS: {} }))

test.each([
  [0, 0, '<small>clear</small>'],
  [6, 0, '<small>work is clear</small>'],
  [6, 2, '<small>2 missed · 0 blocked</small>'],
])('with %i alerts and %i missed tasks, says what is clear', (alerts, missed, more) => {
  const summary = { alerts, missed, blocked: 0 } as TeamState['summary']
  const laneCounts = {} as TeamState['laneCounts']
  const markup = renderToStaticMarkup(
    <TeamScreenContext value={{} as never}>
      <Summary team={{ summary, laneCounts }} humans={0} onAlerts={() => {}} />
    </TeamScreenContext>,
  )
  expect(markup).toContain(more)
})
