import type { CoreNode } from '../../../shared/constellation/document-types.ts'
import { isRecord, record, text, textList } from '../../../shared/values.ts'
import { readJson } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'

type WorkspaceFields = Pick<
  CoreNode,
  'workspaceSummary' | 'folders' | 'mappedFiles' | 'workflows' | 'logs' | 'prompts' | 'safeActions'
>

/** What the Core's map of the business says of a node; nothing for one that isn't in it. */
export function readWorkspaceNodes(frame: EngineFrame): (nodeId: string) => WorkspaceFields {
  const file = frame.locate(
    'orrelin-mind/canon/projects/orrelin-os-kelvo/workspace-map.json',
    'orrelin-mind/runtime/kelvo/workspace-map.json',
    'kelvo/workspace-map.json',
  )
  const nodes = record(record(readJson(file)).nodes)
  return (nodeId) => {
    const node = Object.hasOwn(nodes, nodeId) ? nodes[nodeId] : null
    if (!isRecord(node)) return {}
    return {
      workspaceSummary: text(node.summary),
      folders: textList(node.folders),
      mappedFiles: textList(node.files),
      workflows: textList(node.workflows),
      logs: textList(node.logs),
      prompts: textList(node.prompts),
      safeActions: textList(node.safeActions),
    }
  }
}
