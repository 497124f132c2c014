import { PanelBottomOpen, PanelRightOpen } from 'lucide-react'
import { CONSTELLATION_SEATS } from '../../shared/constellation/seats.ts'
import { Button } from '../widgets/Button.tsx'
import { classNames } from '../widgets/class-names.ts'
import { useWorkbench, useWorkspaceDock } from '../workbench/dock-context.ts'
import { useStore } from '../workbench/store.ts'
import { activeFolder } from '../workbench/workbench-state.ts'
import { ConstellationSelectionHud } from './ConstellationSelectionHud.tsx'
import { VIEW_MODE } from './constellation.ts'
import { useConstellation, useConstellationState } from './constellation-context.ts'
import { type DockPosition, isDockShown } from './docks/dock-tabs.ts'
import { ConstellationFindDialog } from './find/ConstellationFindDialog.tsx'
import { mapNode } from './find/shown-node.ts'
import { WorkbenchCommandPalette } from './find/WorkbenchCommandPalette.tsx'
import styles from './GraphOverlays.module.css'
import { ConstellationAgentLegend } from './guidance/ConstellationAgentLegend.tsx'
import { ConstellationFirstLightChecklist } from './guidance/ConstellationFirstLightChecklist.tsx'
import { ConstellationHelpPopover } from './guidance/ConstellationHelpPopover.tsx'
import { ConstellationTour } from './guidance/ConstellationTour.tsx'
import {
  type FirstLightKey,
  isAllDone,
  storedChecklist,
  storedLegend,
} from './guidance/first-light.ts'
import { useFirstLight } from './guidance/use-first-light.ts'

/** The panels and dialogs over the graph. In focus mode, only those that the operator opens show. */
export function GraphOverlays({ active }: { active: boolean }) {
  const { state } = useConstellation()
  const isFocusMode = useConstellationState(({ focusMode }) => focusMode)
  const isPaletteOpen = useConstellationState(({ paletteOpen }) => paletteOpen)
  const finder = useConstellationState((all) => all.finder)
  const hasSnapshot = useWorkbench(({ snapshot }) => snapshot !== null)
  useFirstLight(active)
  return (
    <>
      {isFocusMode ? (
        <Button className={styles.exitFocus} onClick={() => state.set({ focusMode: false })}>
          Exit Focus
        </Button>
      ) : (
        <>
          <Selection />
          <Guides />
          <HiddenDocks />
        </>
      )}
      <Help />
      {finder && (
        <ConstellationFindDialog
          intent={finder.intent}
          onClose={() => state.set({ finder: null })}
        />
      )}
      {isPaletteOpen && hasSnapshot && (
        <WorkbenchCommandPalette onClose={() => state.set({ paletteOpen: false })} />
      )}
    </>
  )
}

function Selection() {
  const constellation = useConstellation()
  const { state, docks, showToast } = constellation
  const selection = useConstellationState((all) => all.selection)
  const folder = useWorkbench(activeFolder)
  const coreRoot = useWorkbench(({ snapshot }) => snapshot?.repo.root ?? null)
  const nodeId = selection?.nodeId ?? ''
  const known = useWorkbench((all) => mapNode(all, nodeId))
  const overview = useWorkbench(({ rootNode }) => rootNode)
  if (!selection) return null
  return (
    <ConstellationSelectionHud
      key={nodeId}
      selection={selection}
      workspaceRoot={folder?.path ?? coreRoot}
      mapNode={known}
      rootOverviewNode={nodeId === 'root' ? overview : null}
      onOpenNodeTab={(node) => docks.openNode('right', node)}
      onOpenRootOverview={(node) => {
        docks.openNode('right', node)
        showToast(`Opened ${node.label}`)
      }}
      onOpenTerminalPath={(path) => docks.openTerminal('right', path)}
      onOpenReferences={(path) => void constellation.openReferences(path)}
      onReveal={(path) => void constellation.reveal(path)}
      onOpenCursor={(path) => void constellation.openInCursor(path)}
      onCreateSpace={constellation.createSpace}
      onOpenPalette={() => state.set({ paletteOpen: true })}
      onDismiss={() => state.set({ selection: null })}
    />
  )
}

/** Only the graph of a folder has the eight agents that the legend explains. */
function useIsFolderGraph(): boolean {
  const isConnected = useWorkbench((state) => activeFolder(state) !== null)
  return useConstellationState(({ isFolderGraph }) => isFolderGraph) || isConnected
}

function Guides() {
  const { state, docks, guidance, pickAgent } = useConstellation()
  const { onConnectFolder, onUpdateChromeSettings } = useWorkspaceDock()
  const isFolderGraph = useIsFolderGraph()
  const isLegendHidden = useWorkbench(({ chromeSettings }) => chromeSettings.branchesHidden)
  const isLegendCollapsed = useStore(storedLegend, ({ collapsed }) => collapsed)
  const tourStep = useConstellationState((all) => all.tourStep)
  const interactions = useConstellationState((all) => all.interactions)
  const checklist = useStore(storedChecklist)
  const hasSelection = useConstellationState(({ selection }) => selection !== null)
  const besideLegend = isLegendHidden ? undefined : styles.besideLegend
  const connect = () => void onConnectFolder()
  const showsChecklist =
    tourStep === null && !hasSelection && !checklist.dismissed && !isAllDone(checklist)

  const actions: Record<FirstLightKey, () => void> = {
    tour: guidance.replayTour,
    node: () => state.set({ finder: { intent: null } }),
    file: () => state.set({ finder: { intent: 'files' } }),
    terminal: () => docks.openTerminal('right'),
    folder: connect,
  }
  return (
    <>
      {isFolderGraph && !isLegendHidden && (
        <ConstellationAgentLegend
          agents={CONSTELLATION_SEATS}
          viewMode={VIEW_MODE}
          collapsed={isLegendCollapsed}
          onToggleCollapsed={guidance.toggleLegend}
          onPick={pickAgent}
          onClose={() => onUpdateChromeSettings({ branchesHidden: true })}
        />
      )}
      <div className={besideLegend}>
        {tourStep !== null && (
          <ConstellationTour
            step={tourStep}
            interactions={interactions}
            isFolderGraph={isFolderGraph}
            onStep={guidance.showTour}
            onSkip={guidance.skipTour}
            onFinish={guidance.finishTour}
            onConnectFolder={connect}
          />
        )}
      </div>
      <div className={classNames(besideLegend, isFolderGraph && styles.belowLegend)}>
        {showsChecklist && (
          <ConstellationFirstLightChecklist
            done={checklist.done}
            onAction={(key) => actions[key]()}
            onDismiss={guidance.dismissChecklist}
          />
        )}
      </div>
    </>
  )
}

function Help() {
  const { state, guidance } = useConstellation()
  const { onUpdateChromeSettings } = useWorkspaceDock()
  const isFolderGraph = useIsFolderGraph()
  const isLegendHidden = useWorkbench(({ chromeSettings }) => chromeSettings.branchesHidden)
  const isOpen = useConstellationState(({ helpOpen }) => helpOpen)
  const isDone = useStore(storedChecklist, isAllDone)
  const close = () => state.set({ helpOpen: false })
  if (!isOpen) return null
  return (
    <ConstellationHelpPopover
      legendHidden={isFolderGraph && isLegendHidden}
      onShowLegend={() => {
        onUpdateChromeSettings({ branchesHidden: false })
        close()
      }}
      onShowChecklist={isDone ? undefined : guidance.showChecklist}
      onReplayTour={guidance.replayTour}
      onClose={close}
    />
  )
}

/** The way back to docks that were hidden with their tabs. */
function HiddenDocks() {
  const { docks } = useConstellation()
  const right = useConstellationState((state) => state.right)
  const bottom = useConstellationState((state) => state.bottom)
  const hidden = [
    ['right', right, PanelRightOpen],
    ['bottom', bottom, PanelBottomOpen],
  ] as const
  const show = (position: DockPosition) =>
    docks.change(position, (dock) => ({ ...dock, hidden: false }))
  return (
    <div className={styles.hiddenDocks}>
      {hidden.map(
        ([position, dock, Icon]) =>
          dock.tabs.length > 0 &&
          !isDockShown(dock) && (
            <Button
              key={position}
              icon={<Icon aria-hidden="true" />}
              title={`Show the ${position} dock`}
              onClick={() => show(position)}
            >
              {dock.tabs.length} open
            </Button>
          ),
      )}
    </div>
  )
}
