// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { KelvoOS } from '../../shared/channels/bridge.ts'
import type { TaskRecord } from '../../shared/tasks/types.ts'
import { createGrid } from './grid.ts'
import { attachKeys } from './keys.ts'

test('work that took a while to start comes to the front, unless the operator types by then', async () => {
  const launchAgentWork = async () => ({ ok: true, sessionId: 's', cwd: '/w', persistent: false })
  const grid = createGrid({
    bridge: { launchAgentWork } as unknown as KelvoOS,
    storage: { read: () => null, write() {} },
    confirm: () => true,
    prompt: () => null,
  })
  document.body.innerHTML = '<section></section><p class="xterm"></p><input>'
  const [canvas, terminal, search] = document.querySelectorAll<HTMLElement>('body > *')
  attachKeys(window, canvas!, grid)
  const press = (place: HTMLElement) =>
    place.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }))

  const comesToFront = async (...pressed: HTMLElement[]) => {
    press(terminal!)
    const launched = grid.work.launchTask({ title: 'Glaze' } as TaskRecord)
    pressed.forEach(press)
    await launched
    const { owned, selected } = grid.state.get()
    return selected === owned.at(-1)!.key
  }
  expect(await comesToFront()).toBe(true)
  expect(await comesToFront(search!)).toBe(false)
  expect(await comesToFront(terminal!)).toBe(false)
  expect(await comesToFront(search!, canvas!)).toBe(true)
})
