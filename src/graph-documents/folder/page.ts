import type { ShownFolderNode, ShownGroup } from '../../shared/constellation/document-types.ts'
import type { IndexItem } from '../../shared/constellation/model-types.ts'
import { button, element } from '../elements.ts'
import { post, sendShortcuts } from '../frame.ts'
import { mountGraph } from '../graph.ts'
import { firstNode, keepPlace } from '../place.ts'
import { keepReading } from '../reading.ts'

const inspector = document.getElementById('insp')!

if (globalThis.KelvoGraph) sendShortcuts(hideInspector)
mountGraph({ mode: 'amplified', onNodeClick: openNode, onBackgroundClick: hideInspector })
const shownBefore = firstNode<ShownFolderNode>()
if (shownBefore?.index) showInspector(shownBefore)
keepReading(inspector)

/** A node with contents shows them here; files and folders open in the page around the graph. */
function openNode(node: ShownFolderNode): void {
  const { id, label, entryType, path = '' } = node
  if (node.index) {
    post({ type: 'nodeInspected', nodeId: id })
    showInspector(node)
    return
  }
  hideInspector()
  if (path && entryType === 'file') post({ type: 'openFile', path })
  else if (path && entryType === 'directory') post({ type: 'browsePath', path, label })
  else post({ type: 'nodeSelected', nodeId: id, label, nodePath: path })
}

/** Answers false when there was nothing to hide. */
function hideInspector(): boolean {
  if (inspector.hidden) return false
  inspector.hidden = true
  inspector.replaceChildren()
  keepPlace({ nodeId: undefined })
  return true
}

function showInspector(node: ShownFolderNode): void {
  const { label, path, agentLabel, spaceLabel, index } = node
  const subtitle = agentLabel && spaceLabel ? `${agentLabel} · ${spaceLabel}` : node.subLabel
  const groups = index?.groups.flatMap(renderGroup) ?? []
  const footer = element('footer', '')
  if (path) {
    footer.append(button('', () => post({ type: 'browsePath', path, label }), 'Open folder ↗'))
  }
  footer.append(button('', hideInspector, 'Close'))
  inspector.replaceChildren(
    element('h1', '', label),
    ...(subtitle ? [element('p', 'subtitle', subtitle)] : []),
    ...(groups.length > 0 ? groups : [element('p', 'none', 'No indexed items.')]),
    footer,
  )
  inspector.hidden = false
  inspector.scrollTop = 0
  keepPlace({ nodeId: node.id, reading: undefined })
}

function renderGroup({ label, count, items }: ShownGroup): HTMLElement[] {
  const header = element('h2', '', label, element('span', '', String(count)))
  return [header, ...(count > 0 ? items.map(renderItem) : [element('p', 'none', 'none yet')])]
}

function renderItem({ label, dir, abs: path }: IndexItem): HTMLElement {
  const marker = element('span', 'marker', dir ? '▸' : '·')
  const open = () => post(dir ? { type: 'browsePath', path, label } : { type: 'openFile', path })
  const item = button('item', open, marker, label)
  // The tip shows the whole path, since labels leave out a file's ending and date.
  item.title = path
  return item
}
