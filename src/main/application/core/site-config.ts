import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { record } from '../../../shared/values.ts'
import { readJson } from '../storage/files.ts'

/** Facts about one operator's site. The app ships none; a Core may supply them. */
export interface SiteConfig {
  operatorName: string
  /** A regular expression for the commit authors that are the always-on remote runtime. */
  remoteAuthorPattern: string
  /** Lower-case fragments that mark an automation as running on the remote runtime. */
  remoteHostHints: string[]
  remoteRuntimeFacetLabel: string
  runtimeHints: string[]
  remoteRuntimeLabel: string
  /** A path: where the Core's parent folder starts with it, this machine is the remote runtime. */
  workspaceRemotePrefix: string
  launchdLabelPrefixes: string[]
  /** Core-relative folder of an older client layout. */
  legacyClientRoot: string
  /** List elements are not checked: each reader tests what it uses. */
  defaultClients: unknown[]
  extraFreshnessTargets: unknown[]
  gtasksLists: unknown[]
  decisionQueueRels: string[]
  assigneeNames: string[]
}

export const SITE_DEFAULTS: Readonly<SiteConfig> = {
  operatorName: 'Operator',
  remoteAuthorPattern: '',
  remoteHostHints: [],
  remoteRuntimeFacetLabel: 'Remote runtime',
  runtimeHints: [],
  remoteRuntimeLabel: 'Remote runtime',
  workspaceRemotePrefix: '',
  launchdLabelPrefixes: ['app.orrelin.'],
  legacyClientRoot: '',
  defaultClients: [],
  extraFreshnessTargets: [],
  gtasksLists: [],
  decisionQueueRels: [],
  assigneeNames: [],
}

let merged: Readonly<SiteConfig> | undefined

/** Read once per process or thread: an edited file holds from the next start on. */
export function siteConfig(): Readonly<SiteConfig> {
  merged ??= mergeSiteConfig(readSiteFile(resolveCoreRoot()))
  return merged
}

/** Keeps known keys whose values have the kind of their default. */
export function mergeSiteConfig(site: Record<string, unknown>): Readonly<SiteConfig> {
  const sameKind = Object.entries(SITE_DEFAULTS)
    .map(([key, standard]) => [key, site[key], standard] as const)
    .filter(([, value, standard]) =>
      Array.isArray(standard) ? Array.isArray(value) : typeof value === 'string',
    )
    .map(([key, value]) => [key, value])
  return Object.freeze({ ...structuredClone(SITE_DEFAULTS), ...Object.fromEntries(sameKind) })
}

export function resolveCoreRoot(): string {
  const engineFolder = dirname(fileURLToPath(import.meta.url))
  return resolve(process.env.ORRELIN_CORE || join(engineFolder, '..', '..', 'orrelin-core'))
}

function readSiteFile(coreRoot: string): Record<string, unknown> {
  return record(readJson(join(coreRoot, 'orrelin-mind', 'runtime', 'site-config.json')))
}
