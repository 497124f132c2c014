import { useCallback, useMemo, useReducer, useRef } from 'react'
import { isGone } from '../../shared/failure.ts'
import type { FileEntry } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { changeTree, EMPTY_TREE, rowsFrom } from './tree-model.ts'

/** The folders of one tree: which are open, what they hold, and what is being read. */
export function useFolderTreeState() {
  const [tree, dispatch] = useReducer(changeTree, EMPTY_TREE)
  const latest = useRef(tree)
  latest.current = tree
  /** The newest request of each folder: an older answer is dropped. */
  const requests = useRef(new Map<string, symbol>())
  const refresh = useRef({ running: false, wantedAgain: false })
  /** The folders listed since files last changed: the others are listed anew when they open. */
  const listedSinceChange = useRef(new Set<string>())

  const actions = useMemo(() => {
    /** Answers the failure of the newest request, null when there is none. */
    async function list(path: string): Promise<unknown> {
      const request = Symbol(path)
      requests.current.set(path, request)
      const isCurrent = () => requests.current.get(path) === request
      const listed = listedSinceChange.current
      try {
        const listing = await kelvoOS.browseWorkspace(path, 1)
        listed.add(path)
        if (isCurrent()) dispatch({ kind: 'loaded', path, listing })
        return null
      } catch (error) {
        return isCurrent() ? error : null
      } finally {
        if (isCurrent()) {
          requests.current.delete(path)
          dispatch({ kind: 'settled', paths: [path] })
        }
      }
    }

    async function fetchChildren(path: string, force = false): Promise<void> {
      const isKnown = listedSinceChange.current.has(path) || requests.current.has(path)
      if (isKnown && !force) return
      dispatch({ kind: 'loading', paths: [path] })
      const failure = await list(path)
      if (failure) dispatch({ kind: 'failed', message: errorMessage(failure) })
    }

    function expand(path: string, force = false): void {
      dispatch({ kind: 'opened', path })
      void fetchChildren(path, force)
    }

    /** Reads every open folder again; changes that come meanwhile join into one more round. */
    async function refreshExpanded(): Promise<void> {
      listedSinceChange.current = new Set()
      if (refresh.current.running) {
        refresh.current.wantedAgain = true
        return
      }
      refresh.current = { running: true, wantedAgain: false }
      const paths = [...latest.current.expanded]
      const failures = await Promise.all(paths.map(list))
      const firstFailure = failures.find((failure) => failure && !isGone(failure))
      if (firstFailure) dispatch({ kind: 'failed', message: errorMessage(firstFailure) })
      for (const [index, path] of paths.entries()) {
        if (isGone(failures[index])) dispatch({ kind: 'vanished', path })
      }
      refresh.current.running = false
      if (refresh.current.wantedAgain) await refreshExpanded()
    }

    return {
      expand,
      refreshExpanded,
      toggleExpand(entry: FileEntry): void {
        if (entry.type !== 'directory') return
        if (latest.current.expanded.has(entry.path)) dispatch({ kind: 'closed', path: entry.path })
        else expand(entry.path)
      },
      setError: (message: string | null) => dispatch({ kind: 'failed', message }),
    }
  }, [])

  const rows = useCallback(
    (entries: readonly FileEntry[], depth = 0) => rowsFrom(entries, tree, depth),
    [tree],
  )
  return { ...tree, ...actions, rowsFrom: rows }
}
