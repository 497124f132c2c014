import type { Dock, DockEvents, DockPanel, SavedLayout, SavedPanel } from '../workbench/dock.ts'

/** A dock of one group, for testing what the page does with docks. */
export function createFakeDock(): Dock & { setTornOut(ids: string[]): void } {
  let panels: DockPanel[] = []
  let active: DockPanel | null = null
  let events: DockEvents | null = null
  let tornOut: string[] = []

  function activate(panel: DockPanel | null): void {
    if (active === panel) return
    active = panel
    events?.onActivePanelChange(panel)
  }

  function makePanel(id: string, title: string, parameters: DockPanel['parameters']): DockPanel {
    const panel = {
      id,
      title,
      parameters,
      focus: () => activate(panel),
      setTitle: (next: string) => {
        panel.title = next
      },
      setParameters: (next: DockPanel['parameters']) => {
        panel.parameters = next
      },
    }
    return panel
  }

  return {
    panels: () => panels,
    panel: (id) => panels.find((panel) => panel.id === id) ?? null,
    activePanel: () => active,
    add({ id, title, parameters }) {
      const panel = makePanel(id, title, parameters)
      panels = [...panels, panel]
      events?.onPanelAdded()
      activate(panel)
      return panel
    },
    remove(id) {
      panels = panels.filter((panel) => panel.id !== id)
      events?.onPanelRemoved(id)
      if (active?.id === id) activate(panels.at(-1) ?? null)
    },
    step(direction) {
      const at = panels.findIndex(({ id }) => id === active?.id) + direction
      activate(panels.at(at % panels.length) ?? null)
    },
    save: (): SavedLayout => ({
      panels: Object.fromEntries(
        panels.map(({ id, title, parameters }) => [id, { title, params: { ...parameters } }]),
      ),
    }),
    restore(layout) {
      const saved = Object.entries(layout.panels as Record<string, SavedPanel>)
      panels = saved.map(([id, panel]) =>
        makePanel(id, String(panel.title), panel.params as unknown as DockPanel['parameters']),
      )
      activate(panels.at(-1) ?? null)
    },
    clear() {
      panels = []
      activate(null)
    },
    equalizeSplits() {},
    minimumHeight: () => 0,
    isTornOut: (id) => tornOut.includes(id),
    isOpening: () => false,
    setTornOut(ids) {
      tornOut = ids
      events?.onLayoutChange()
    },
    draggedPanelId: () => null,
    subscribe(next) {
      events = next
      return () => {
        events = null
      }
    },
  }
}
