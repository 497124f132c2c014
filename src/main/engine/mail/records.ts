import { appendFileSync } from 'node:fs'
import { errorMessage, isRecord } from '../../../shared/values.ts'
import { readJsonRecord, writeJson } from '../../application/storage/files.ts'
import { setAside } from '../../application/storage/set-aside.ts'
import { atomicWrite, changeStore, ensureDirs, type Outcome, paths, readIfThere } from './folder.ts'

export interface MailSyncState {
  /** Where the next incremental sync starts. */
  historyId?: string | null
  lastSyncAt?: string
  lastFullSyncAt?: string
  email?: string | null
  /** Threads that could not be fetched yet, or may be gone. */
  threadsToFetch?: string[]
  /** Whether all threads of the inbox are stored or stand in `threadsToFetch`. */
  isInboxListed?: boolean
  /** Why the provider refuses the connection. Other failures aren't kept: the next sync may succeed. */
  syncError?: string
}

/** By label id. */
export type MailLabelMap = Record<string, { name: string; type: string }>

/** The sync state, empty when there is nothing to read. */
export function readState(): MailSyncState {
  return readJsonRecord(paths().stateFile) ?? {}
}

/** The sync state for those who change it. Null for a damaged file; fails when it can't be read. */
export function loadState(): MailSyncState | null {
  const contents = readIfThere(paths().stateFile)
  if (contents === null) return {}
  try {
    const state: unknown = JSON.parse(contents)
    return isRecord(state) ? state : null
  } catch {
    return null
  }
}

/** Changes fields of the sync state. A damaged one is set aside: the next sync finds it out anew. */
export function writeState(patch: MailSyncState): Outcome<{ state: MailSyncState }> {
  return changeStore('state-write-failed', () => {
    const { stateFile } = paths()
    const stored = loadState()
    if (!stored) setAside(stateFile)
    const state = { ...stored, ...patch }
    // Waits for the disk, unlike `atomicWrite`: without this file, the mailbox counts as not connected.
    writeJson(stateFile, state, 0o600)
    return { state }
  })
}

export function readLabels(): MailLabelMap {
  return (readJsonRecord(paths().labelsFile) ?? {}) as MailLabelMap
}

export function writeLabels(labels: MailLabelMap): Outcome {
  return changeStore('labels-write-failed', () => {
    atomicWrite(paths().labelsFile, JSON.stringify(labels, null, 2))
    return {}
  })
}

export function appendAction(entry: Record<string, unknown>): Outcome {
  const folder = ensureDirs()
  if (!folder.ok) return folder
  try {
    const row = { ts: new Date().toISOString(), ...entry }
    appendFileSync(paths().actionsFile, `${JSON.stringify(row)}\n`, { mode: 0o600 })
    return { ok: true }
  } catch (error) {
    return { ok: false, error: `journal-failed:${errorMessage(error)}` }
  }
}
