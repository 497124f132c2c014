import { dequal } from 'dequal'
import {
  type DockviewApi,
  type DockviewGroupPanel,
  type DockviewPanelApi,
  DockviewReact,
  type DockviewTheme,
  getPanelData,
  type IDockviewHeaderActionsProps,
  type IDockviewPanel,
  type IDockviewPanelHeaderProps,
  type IDockviewPanelProps,
  type SerializedDockview,
} from 'dockview-react'
import { type ComponentType, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import 'dockview-react/dist/styles/dockview.css'
import './dock-theme.css'
import type {
  AddPanel,
  Bounds,
  Dock,
  DockPanel,
  PanelParameters,
  SavedLayout,
} from '../workbench/dock.ts'
import { closeTabsByButton } from './close-keys.ts'
import styles from './DockArea.module.css'
import { paneElementId } from './panel-ids.ts'
import { setUpPopout } from './popout-window.ts'

/** The only file that knows the docking library. */

/** The name every saved layout gives the one panel body. */
const PANEL_COMPONENT = 'workspaceView'

const THEME: DockviewTheme = {
  name: 'orrelin',
  className: 'dockview-theme-orrelin',
  colorScheme: 'dark',
  dndPanelOverlay: 'group',
  dndTabIndicator: 'line',
}

export interface PanelBodyProps {
  id: string
  title: string
  parameters: PanelParameters
  visible: boolean
  /** Whether the panel is in a window of its own. */
  tornOut: boolean
  close: () => void
}

export interface PanelTabProps {
  id: string
  title: string
  parameters: PanelParameters
  /** Whether this tab's panel is the one that its group shows. */
  selected: boolean
  close: () => void
}

interface DockAreaProps {
  /** The dock's name for screen readers. */
  label: string
  body: ComponentType<PanelBodyProps>
  tab: ComponentType<PanelTabProps>
  /** Drawn at the right of every group's header. */
  headerActions?: ComponentType
  /** Called with the dock once it is ready, and with null when it unmounts. */
  onDock: (dock: Dock | null) => void
}

/** Keeps the components that it was first given: the docking library never swaps them. */
export function DockArea({ label, body, tab, headerActions, onDock }: DockAreaProps) {
  const element = useRef<HTMLDivElement>(null)
  const latest = useRef(onDock)
  latest.current = onDock
  const [components] = useState(() => ({ [PANEL_COMPONENT]: panelBody(body) }))
  const [tabComponent] = useState(() => panelTab(tab))
  const [actions] = useState(() => headerActions && groupActions(headerActions))
  useEffect(() => () => latest.current(null), [])
  useEffect(() => closeTabsByButton(element.current!), [])
  return (
    <section ref={element} aria-label={label} className={styles.area}>
      <DockviewReact
        components={components}
        defaultTabComponent={tabComponent}
        rightHeaderActionsComponent={actions}
        theme={THEME}
        // A hidden panel stays mounted: its terminal or screen keeps running.
        defaultRenderer="always"
        singleTabMode="fullwidth"
        dndStrategy="pointer"
        disableFloatingGroups
        onReady={({ api }) => {
          api.onDidLayoutChange(() => {
            keepLeastSize(element.current!, api)
            setAriaControls(api)
          })
          latest.current(createDock(api, element.current!))
        }}
      />
    </section>
  )
}

/**
 * Lets the dock outgrow its room when more panels lie beside or below each other than fit: it is then
 * scrolled as a whole, and its columns end at the same height.
 */
function keepLeastSize({ style }: HTMLElement, api: DockviewApi): void {
  style.minWidth = `${api.minimumWidth}px`
  style.minHeight = `${api.minimumHeight}px`
}

/**
 * Points each tab's `aria-controls` at its panel's body. The docking library points it at a frame of
 * its own, which stays empty, as the bodies lie over it.
 */
function setAriaControls(api: DockviewApi): void {
  for (const { element } of api.groups) {
    element.querySelector('.dv-content-container')?.setAttribute('aria-hidden', 'true')
    for (const tab of element.querySelectorAll<HTMLElement>('[data-tab-panel-id]')) {
      tab.setAttribute('aria-controls', paneElementId(tab.dataset.tabPanelId!))
    }
  }
}

/** A panel's title, visibility and place, of which the docking library tells by events. */
function usePanelState(api: DockviewPanelApi) {
  const read = () => ({
    title: api.title ?? '',
    visible: api.isVisible,
    tornOut: api.location.type === 'popout',
  })
  const [state, setState] = useState(read)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads the panel alone.
  useEffect(() => {
    const update = () => setState((known) => (dequal(known, read()) ? known : read()))
    update()
    const subscriptions = [
      api.onDidTitleChange(update),
      api.onDidVisibilityChange(update),
      api.onDidLocationChange(update),
    ]
    return () => {
      for (const subscription of subscriptions) subscription.dispose()
    }
  }, [api])
  return state
}

function panelBody(Body: ComponentType<PanelBodyProps>) {
  return function PanelBody({ api, params }: IDockviewPanelProps) {
    return (
      <Body
        id={api.id}
        parameters={params as PanelParameters}
        {...usePanelState(api)}
        close={() => api.close()}
      />
    )
  }
}

function panelTab(Tab: ComponentType<PanelTabProps>) {
  return function PanelTab({ api, params }: IDockviewPanelHeaderProps) {
    const { title, visible } = usePanelState(api)
    return (
      <Tab
        id={api.id}
        title={title}
        parameters={params as PanelParameters}
        selected={visible}
        close={() => api.close()}
      />
    )
  }
}

function groupActions(Actions: ComponentType) {
  return function GroupActions(_props: IDockviewHeaderActionsProps) {
    return <Actions />
  }
}

function wrapPanel(panel: IDockviewPanel): DockPanel {
  return {
    id: panel.id,
    get title() {
      return panel.title ?? ''
    },
    get parameters() {
      return (panel.params ?? {}) as PanelParameters
    },
    focus() {
      panel.api.setActive()
      // A torn-out panel may lie behind the window that asks for it.
      if (panel.api.location.type === 'popout') panel.api.getWindow().focus()
    },
    setTitle: (title) => panel.api.setTitle(title),
    setParameters(parameters) {
      // The library merges; a key that is left out has to be unset.
      const unset = Object.keys(panel.params ?? {}).map((key) => [key, undefined])
      panel.api.updateParameters({ ...Object.fromEntries(unset), ...parameters })
    },
  }
}

/** A new tab belongs in the main window, also while a torn-out one is the active panel. */
function positionFor(api: DockviewApi, position: AddPanel['position']) {
  const reference = position && api.getPanel(position.reference)
  if (reference && reference.api.location.type !== 'popout') {
    return { referencePanel: reference, direction: position.direction }
  }
  const docked = api.groups.find(
    (group) => group.api.location.type !== 'popout' && group.api.isVisible,
  )
  return docked ? { referenceGroup: docked } : ({ direction: 'right' } as const)
}

function createDock(api: DockviewApi, element: HTMLElement): Dock {
  const wrap = (panel: IDockviewPanel | undefined) => (panel ? wrapPanel(panel) : null)
  return {
    panels: () => api.panels.map(wrapPanel),
    panel: (id) => wrap(api.getPanel(id)),
    activePanel: () => wrap(api.activePanel),
    add({ parameters, position, ...panel }) {
      const added = api.addPanel({
        ...panel,
        params: parameters,
        component: PANEL_COMPONENT,
        renderer: 'always',
        position: positionFor(api, position),
      })
      return wrapPanel(added)
    },
    remove(id, { unmountNow = false } = {}) {
      const panel = api.getPanel(id)
      if (!panel) return
      if (unmountNow) flushSync(() => api.removePanel(panel))
      else api.removePanel(panel)
    },
    step(direction) {
      // The library's own steps stop at the ends, and enter a group at its active tab.
      const panels = api.groups
        .filter((group) => group.api.location.type !== 'popout')
        .flatMap((group) => group.panels)
      const active = panels.indexOf(api.activePanel!)
      panels.at((active + direction) % panels.length)?.api.setActive()
    },
    save: () => api.toJSON() as unknown as SavedLayout,
    restore: (layout) =>
      api.fromJSON(layout as unknown as SerializedDockview, { reuseExistingPanels: false }),
    clear: () => api.clear(),
    equalizeSplits: () => equalizeSplits(api),
    minimumHeight: () => api.minimumHeight,
    draggedPanelId() {
      const data = getPanelData()
      return data?.viewId === api.id ? data.panelId : null
    },
    isTornOut(id) {
      const group = api.getPanel(id)?.group.element
      // A restored torn-out panel is in no document until its window opens.
      return group !== undefined && !element.contains(group)
    },
    isOpening: () => api.panels.some(({ group }) => !group.element.parentElement),
    subscribe(events) {
      const tearOut =
        (item: IDockviewPanel | DockviewGroupPanel) => (popoutUrl: string, position: Bounds) =>
          void api.addPopoutGroup(item, { popoutUrl, position })
      const subscriptions = [
        api.onDidActivePanelChange(({ panel }) => events.onActivePanelChange(wrap(panel))),
        api.onDidAddPanel(() => events.onPanelAdded()),
        api.onDidRemovePanel((panel) => events.onPanelRemoved(panel.id)),
        api.onDidLayoutChange(() => events.onLayoutChange()),
        api.onWillDragPanel(({ panel }) =>
          events.onDragStart({ panelId: panel.id, tearOut: tearOut(panel) }),
        ),
        api.onWillDragGroup(({ group }) =>
          events.onDragStart({ panelId: null, tearOut: tearOut(group) }),
        ),
        api.onDidAddPopoutGroup(({ window }) => setUpPopout(window)),
      ]
      return () => {
        for (const subscription of subscriptions) subscription.dispose()
      }
    },
  }
}

interface SplitNode {
  children?: SplitNode[]
  splitview?: { distributeViewSizes(): void }
}

/** The docking library has no call for this: its inner tree of splits does it, parents first. */
function equalizeSplits(api: DockviewApi): void {
  const { component } = api as unknown as { component: { gridview: { root: SplitNode } } }
  const equalize = ({ splitview, children }: SplitNode) => {
    splitview?.distributeViewSizes()
    children?.forEach(equalize)
  }
  equalize(component.gridview.root)
}
