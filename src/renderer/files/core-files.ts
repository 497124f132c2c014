import { useEffect, useMemo, useState } from 'react'
import type { FileEntry, WorkspaceMapNode } from '../../shared/files/types.ts'
import { kelvoOS } from '../bridge.ts'
import { useRequest } from '../workbench/use-request.ts'

/** How often the Core's files are read again, apart from the changes that are reported. */
const LOOK_EVERY_MS = 5000

/**
 * The Core's top folder, for the explorer where the Core's map names no root, and a number that rises
 * with every read. Reads nothing while `coreRoot` is empty.
 */
export function useCoreFiles(coreRoot: string, refreshSignal: number) {
  const [looks, setLooks] = useState(0)
  const { value: listing, refresh } = useRequest(
    coreRoot ? ['core-files', coreRoot] : null,
    () => kelvoOS.browseWorkspace(coreRoot, 1),
    { every: LOOK_EVERY_MS, onAnswer: () => setLooks((count) => count + 1) },
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: a reported change asks for a new read.
  useEffect(() => void refresh(), [refreshSignal])
  const node = useMemo(() => listing && coreNode(listing), [listing])
  return { node, looks }
}

function coreNode([core, ...children]: readonly FileEntry[]): WorkspaceMapNode {
  const entries = children.map((entry) => ({ ...entry, mapped: entry.name, why: '' }))
  return {
    id: 'core',
    label: 'Core',
    summary: '',
    folders: entries.filter(({ type }) => type === 'directory'),
    files: entries.filter(({ type }) => type === 'file'),
    workflows: [],
    logs: [],
    prompts: [],
    safeActions: [],
    ...(core?.unlisted && { unlisted: core.unlisted }),
  }
}
