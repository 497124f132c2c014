import { useEffect, useRef } from 'react'
import type { RunningWork } from '../../shared/application/running-work.ts'
import { counted } from '../../shared/counted.ts'
import { confirmTerminalClose } from '../terminals/terminal-close.ts'
import { isTerminalPanelId } from './panel-ids.ts'

/** What would be lost with a tab. */
interface Losses {
  /** Names of files with unsaved changes. */
  files: readonly string[]
  /** Running terminals within the tab. */
  terminals: readonly RunningWork[]
}

interface CloseGuard {
  losses: () => Losses
  /** Called when the operator has agreed to the losses. */
  letGo: () => void
}

const guards = new Map<string, CloseGuard>()

/** Every way of closing a tab asks this first. It may ask the operator, and block meanwhile. */
export function mayClosePanel(id: string, title: string): boolean {
  if (isTerminalPanelId(id)) return confirmTerminalClose(title || 'Terminal')
  return mayClosePanels([id], title)
}

/** Asks the operator once about all that would be lost with these panels. */
export function mayClosePanels(ids: readonly string[], name: string): boolean {
  const guard = guardOfAll(ids)
  const warning = describeLosses(guard.losses(), name)
  if (warning && !window.confirm(`Close ${name}?\n\n${warning}`)) return false
  guard.letGo()
  return true
}

export function guardOfAll(ids: readonly string[]): CloseGuard {
  const all = ids.flatMap((id) => guards.get(id) ?? [])
  return {
    losses() {
      const losses = all.map((guard) => guard.losses())
      return {
        files: losses.flatMap(({ files }) => files),
        terminals: losses.flatMap(({ terminals }) => terminals),
      }
    },
    letGo() {
      for (const { letGo } of all) letGo()
    },
  }
}

function describeLosses({ files, terminals }: Losses, name: string): string {
  const lines: string[] = []
  const count = terminals.length
  if (count > 0) lines.push(`${counted(count, 'running terminal')} in it will end.`)
  if (files.length === 1 && files[0] === name) lines.push('Its unsaved changes will be lost.')
  else if (files.length > 0) {
    lines.push(`The unsaved changes to ${new Intl.ListFormat('en').format(files)} will be lost.`)
  }
  return lines.join('\n')
}

/** Lets a tab say what closing it would lose: unsaved changes and running terminals. */
export function useCloseGuard(panelId: string, guard: CloseGuard): void {
  const latest = useRef(guard)
  latest.current = guard
  useEffect(() => {
    guards.set(panelId, {
      losses: () => latest.current.losses(),
      letGo: () => latest.current.letGo(),
    })
    return () => {
      guards.delete(panelId)
    }
  }, [panelId])
}

/** The close guard of a tab that has nothing to lose but running terminals and agents. */
export function useRunningWork(panelId: string, work: () => readonly RunningWork[]): void {
  useCloseGuard(panelId, { losses: () => ({ files: [], terminals: work() }), letGo() {} })
}
