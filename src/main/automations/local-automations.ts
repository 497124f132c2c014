import { lstatSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { ID_RE } from '../../shared/automations/ids.ts'
import {
  AGENT_IDS,
  type AutomationOwner,
  MAX_AUTOMATION_NAME_LENGTH,
  MAX_AUTOMATION_PROMPT_LENGTH,
  MAX_AUTOMATION_PURPOSE_LENGTH,
  MAX_AUTOMATION_SCHEDULE_LENGTH,
  type UnusableFile,
  type WorkspaceAutomation,
} from '../../shared/automations/types.ts'
import { errorMessage, isRecord, parseRecord, text } from '../../shared/values.ts'
import {
  detachFromHardLinks,
  readFolder,
  writeFileAtomically,
  writeFileIfMissing,
} from '../application/storage/files.ts'
import { withPlainFailure } from '../application/storage/plain-failure.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import { damagedCopy, setAside } from '../application/storage/set-aside.ts'
import { createEventLoopYield } from '../files/event-loop-yield.ts'

/**
 * The automations that a connected folder defines for itself, a JSON file each. People and agents
 * write these files too, so whatever can't be read is named and never written over.
 */

const ALLOWED_OWNERS: readonly string[] = [...AGENT_IDS, 'system']
/** Many times what a valid definition can hold. */
const MAX_BYTES = 1024 * 1024

type Definition = Omit<WorkspaceAutomation, 'createdAt' | 'updatedAt'>

function isValidId(value: unknown): value is string {
  return typeof value === 'string' && ID_RE.test(value)
}

function validateAutomation(input: unknown): Definition {
  if (!isRecord(input)) throw new Error('automation must be an object')
  const { enabled } = input
  const id = text(input.id).trim()
  const name = text(input.name).trim()
  const agent = text(input.agent).trim()
  const [schedule, prompt, purpose] = [input.schedule, input.prompt, input.purpose].map(text)
  if (!isValidId(id)) throw new Error(`invalid id (must match ${ID_RE})`)
  if (name === '' || name.length > MAX_AUTOMATION_NAME_LENGTH) {
    throw new Error(`name must be 1..${MAX_AUTOMATION_NAME_LENGTH} chars`)
  }
  if (!isOwner(agent)) throw new Error('agent must be one of the 8 agent ids or "system"')
  if (typeof enabled !== 'boolean') throw new Error('enabled must be a boolean')
  return {
    id,
    name,
    enabled,
    agent,
    schedule: atMost(MAX_AUTOMATION_SCHEDULE_LENGTH, 'schedule', schedule),
    prompt: atMost(MAX_AUTOMATION_PROMPT_LENGTH, 'prompt', prompt),
    purpose: atMost(MAX_AUTOMATION_PURPOSE_LENGTH, 'purpose', purpose),
  }
}

function isOwner(value: unknown): value is AutomationOwner {
  return typeof value === 'string' && ALLOWED_OWNERS.includes(value)
}

function atMost(length: number, field: string, value = ''): string {
  if (value.length > length) throw new Error(`${field} must be <=${length} chars`)
  return value
}

export async function listAutomations(dir: string): Promise<WorkspaceAutomation[]> {
  return (await readDefinitions(dir)).automations
}

interface Definitions {
  /** Ordered by name. */
  automations: WorkspaceAutomation[]
  unusable: UnusableFile[]
}

/**
 * A missing folder holds none. A copy that kept the id of its original is of no use: whatever is
 * done to the copy would be done to the original.
 */
export async function readDefinitions(dir: string): Promise<Definitions> {
  const found: { name: string; automation: WorkspaceAutomation }[] = []
  const unusable: UnusableFile[] = []
  const yieldToEventLoop = createEventLoopYield()
  for (const name of definitionNames(dir)) {
    await yieldToEventLoop()
    try {
      found.push({ name, automation: readOne(dir, name) })
    } catch (error) {
      unusable.push({ name: `${name}.json`, problem: errorMessage(error) })
    }
  }
  const originals = new Set(
    found.filter(({ name, automation }) => automation.id === name).map(({ name }) => name),
  )
  const automations: WorkspaceAutomation[] = []
  for (const { name, automation } of found) {
    const { id } = automation
    if (id === name || !originals.has(id)) automations.push(automation)
    else unusable.push({ name: `${name}.json`, problem: `Its id is that of ${id}.json.` })
  }
  const { compare } = new Intl.Collator()
  return {
    automations: automations.sort((a, b) => compare(a.name, b.name) || compare(a.id, b.id)),
    unusable: unusable.sort((a, b) => compare(a.name, b.name)),
  }
}

/** The file names without their ending, whatever the files hold. */
export function definitionNames(dir: string): string[] {
  return readFolder(dir)
    .filter(({ name }) => name.endsWith('.json'))
    .map(({ name }) => name.slice(0, -'.json'.length))
}

export function saveAutomation(dir: string, input: unknown): WorkspaceAutomation {
  const definition = validateAutomation(input)
  const { id } = definition
  const file = fileOf(dir, id)
  const existing = readOwn(dir, id)
  if (!existing && lstatSync(file, { throwIfNoEntry: false })) setAside(file)
  const now = new Date().toISOString()
  const automation = { ...definition, createdAt: existing?.createdAt || now, updatedAt: now }
  detachFromHardLinks(file)
  withPlainFailure(`${id}.json`, () => writeFileAtomically(file, format(automation)))
  return automation
}

/** Where the files are that couldn't be used when an automation was saved in their place. */
export function replacedFiles(dir: string): string[] {
  return definitionNames(dir).flatMap((name) => damagedCopy(fileOf(dir, name)) ?? [])
}

/** Adds an automation, unless a file has its id already. */
export function addAutomation(dir: string, input: unknown): void {
  const now = new Date().toISOString()
  const automation = { ...validateAutomation(input), createdAt: now, updatedAt: now }
  writeFileIfMissing(fileOf(dir, automation.id), format(automation))
}

export function setAutomationEnabled(
  dir: string,
  id: string,
  enabled: unknown,
): WorkspaceAutomation {
  if (!isValidId(id)) throw new Error('invalid id')
  if (typeof enabled !== 'boolean') throw new Error('enabled must be a boolean')
  const existing = readOwn(dir, id)
  if (!existing) throw new Error(`automation not found: ${id}`)
  return saveAutomation(dir, { ...existing, enabled })
}

/** Deletes an automation. One that isn't there counts as deleted. */
export async function deleteAutomation(dir: string, id: string): Promise<void> {
  if (!isValidId(id)) throw new Error('invalid id')
  try {
    rmSync(fileOf(dir, id))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    const isListed = (await listAutomations(dir)).some((automation) => automation.id === id)
    if (isListed)
      throw new Error(`"${id}" is kept in a file of another name: delete that file instead`)
  }
}

function fileOf(dir: string, name: string): string {
  return join(dir, `${name}.json`)
}

function format(automation: WorkspaceAutomation): string {
  return `${JSON.stringify(automation, null, 2)}\n`
}

/** A file may hold another automation than its name says: then it isn't this one's. */
function readOwn(dir: string, id: string): WorkspaceAutomation | null {
  try {
    const automation = readOne(dir, id)
    return automation.id === id ? automation : null
  } catch {
    return null
  }
}

/** Fails with what is wrong with the file, for whoever wrote it. */
function readOne(dir: string, name: string): WorkspaceAutomation {
  const file = fileOf(dir, name)
  if (lstatSync(file).isSymbolicLink()) throw new Error('It is a link, which is not followed.')
  const value = parseRecord(readRegularFileSync(file, MAX_BYTES).toString('utf8'))
  if (!value) throw new Error('It holds no valid JSON object.')
  // Other programs may keep JSON files of their own here, which are no automations.
  if (!value.id && !value.name) throw new Error('It has neither an id nor a name.')
  const { agent, createdAt, updatedAt } = value
  const id = value.id ?? name
  if (!isValidId(id)) {
    throw new Error(`Its ${id === name ? 'name' : 'id'} may hold only a to z, 0 to 9 and hyphens.`)
  }
  return {
    id,
    name: text(value.name),
    enabled: value.enabled !== false,
    agent: isOwner(agent) ? agent : 'system',
    schedule: text(value.schedule),
    prompt: text(value.prompt),
    purpose: text(value.purpose),
    createdAt: typeof createdAt === 'string' ? createdAt : null,
    updatedAt: typeof updatedAt === 'string' ? updatedAt : null,
  }
}
