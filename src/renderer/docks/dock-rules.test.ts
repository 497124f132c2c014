import { expect, test } from 'vitest'
import { sanitizeLayout } from './layout-rules.ts'
import { panelViewId } from './panel-ids.ts'
import {
  collapsesPanel,
  draggedPanelHeight,
  initialDrawerWidth,
  initialPanelHeight,
} from './panel-sizes.ts'
import { isOutsideWindow } from './popout-rules.ts'

test('a stored layout loses what belonged to its page', () => {
  const layout = {
    grid: {},
    panels: {
      'terminal:1': {
        params: { viewId: 'terminal', attachSessionId: 's1', autoStart: true },
        minimumWidth: 10,
        minimumHeight: 300,
      },
      'file:/a.pdf': { params: { kind: 'file', userOpened: true } },
      damaged: null,
    },
  }
  expect(sanitizeLayout(layout as never)).toEqual({
    grid: {},
    panels: {
      'terminal:1': {
        params: { viewId: 'terminal', autoStart: false },
        minimumWidth: 240,
        minimumHeight: 300,
      },
      'file:/a.pdf': { params: { kind: 'file' } },
      damaged: null,
    },
  })
})

test.each([
  ['view:grid:split:2', 'grid'],
  ['view:terminal', 'terminal'],
  ['terminal:4', 'terminal'],
  ['view:team', null],
  ['file:/a', null],
])('panel %s shows view %s', (id, viewId) => {
  expect(panelViewId(id)).toBe(viewId)
})

test.each([
  ['900', 460],
  ['0', 300],
  ['wide', 300],
  [null, 300],
])('a stored drawer width of %s opens at %d', (stored, width) => {
  expect(initialDrawerWidth(stored)).toBe(width)
})

test('the terminal panel snaps to its maximum and never opens taller than the window allows', () => {
  expect(draggedPanelHeight(540, 600)).toBe(600)
  expect(draggedPanelHeight(539, 600)).toBe(539)
  expect(draggedPanelHeight(70, 600)).toBe(168)
  expect([70, 80].map(collapsesPanel)).toEqual([true, false])
  expect(initialPanelHeight('5000', 800)).toBe(620)
})

test('a tab is torn out only well outside the window', () => {
  const frame = { left: 100, top: 0, width: 800, height: 600 }
  const outside = (x: number) => isOutsideWindow({ x, y: 300 }, frame)
  expect([905, 909, 95, 91].map(outside)).toEqual([false, true, false, true])
})
