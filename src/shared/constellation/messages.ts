import { isRecord } from '../values.ts'
import { isAbsolutePath } from './paths.ts'

/**
 * A graph document has no other way out than posted messages. Every receiver checks the tag here
 * and, by itself, which window sent the message.
 */

const FROM_DOCUMENT = 'kelvo-constellation'
const FROM_PAGE = 'kelvo-os-control'

export type DocumentMessage =
  | { type: 'shortcut'; key: ShortcutKey }
  | { type: 'nodeSelected'; nodeId: string; label: string; nodePath: string }
  /** The document itself shows what the node holds. */
  | { type: 'nodeInspected'; nodeId: string }
  | { type: 'browsePath'; path: string; label: string }
  | { type: 'openFile'; path: string }
  /** Where the operator is in the graph, for the document that takes this one's place. */
  | { type: 'placeChanged'; place: string }

/** Keys that a graph document hands on to the page, since they are the page's own. */
export const SHORTCUT_KEYS = ['?', '/', 'Escape'] as const
export type ShortcutKey = (typeof SHORTCUT_KEYS)[number]

export type ControlMessage =
  | { type: 'setChrome'; target: 'activity' | 'branches'; visible: boolean }
  | { type: 'setPaused'; paused: boolean }
  | { type: 'focusNode'; id: string; label: string }

/** As posted: `source` tells these from whatever else a window may receive. */
export function documentMessage(message: DocumentMessage) {
  return { source: FROM_DOCUMENT, ...message }
}

export function controlMessage(message: ControlMessage) {
  return { source: FROM_PAGE, ...message }
}

/** Null for what isn't a message of a document, or lacks what its type needs. */
export function readDocumentMessage(data: unknown): DocumentMessage | null {
  if (!isRecord(data) || data.source !== FROM_DOCUMENT) return null
  const { type, nodeId, path, place } = data
  const optional = (value: unknown) => (typeof value === 'string' ? value : '')
  const key = SHORTCUT_KEYS.find((known) => known === data.key)
  if (type === 'shortcut' && key) return { type, key }
  if (type === 'nodeSelected' && typeof nodeId === 'string')
    return {
      type,
      nodeId,
      label: optional(data.label) || nodeId,
      nodePath: optional(data.nodePath),
    }
  if (type === 'nodeInspected' && typeof nodeId === 'string') return { type, nodeId }
  if (type === 'browsePath' && typeof path === 'string')
    return { type, path, label: optional(data.label) }
  if (type === 'openFile' && typeof path === 'string') return { type, path }
  if (type === 'placeChanged' && typeof place === 'string') return { type, place }
  return null
}

/** Reads a message of the page, inside a graph document; null for anything else. */
export function readControlMessage(data: unknown): ControlMessage | null {
  if (!isRecord(data) || data.source !== FROM_PAGE) return null
  const { type, target, id, label } = data
  if (type === 'setChrome' && (target === 'activity' || target === 'branches'))
    return { type, target, visible: Boolean(data.visible) }
  if (type === 'setPaused') return { type, paused: Boolean(data.paused) }
  if (type === 'focusNode' && typeof id === 'string')
    return { type, id, label: typeof label === 'string' ? label : id }
  return null
}

/** The agent that a folder graph's node belongs to. */
export function agentOfNode(nodeId: string): string | null {
  return /^(?:agent|sat):([^:]+)/.exec(nodeId)?.[1] ?? null
}

/** Whether only a folder's graph can have sent it: it names an agent's node or an absolute path. */
export function comesFromFolderGraph(message: DocumentMessage): boolean {
  if ('nodeId' in message) return agentOfNode(message.nodeId) !== null
  return 'path' in message && isAbsolutePath(message.path)
}
