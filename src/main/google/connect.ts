import { basename, join } from 'node:path'
import { isRecord } from '../../shared/values.ts'
import { credExists, readCredJson, writeCred } from '../workspaces/credentials.ts'
import { createGoogleClient, type GoogleClient } from './client.ts'
import { CLIENT_FILE, clientBlock } from './client-block.ts'
import { TOKEN_FILES } from './token-files.ts'

/** The blocks of the client file that each prefers. */
const CLIENT_BLOCKS = {
  calendar: ['googleCalendar', 'googleTasks', 'google_tasks', 'tasks'],
  tasks: ['googleTasks', 'google_tasks', 'tasks'],
} as const
type GoogleKind = keyof typeof CLIENT_BLOCKS

/** Where the files of this kind are, in the first folder that has one of them. */
export function findGoogleFiles(kind: GoogleKind, folders: readonly string[]) {
  const find = (names: readonly string[]) =>
    folders.flatMap((folder) => names.map((name) => join(folder, name))).find(credExists)
  return { clientFile: find([CLIENT_FILE]), tokenFile: find(TOKEN_FILES[kind]) }
}

/** Builds a client from the operator's files, which are looked for folder by folder. */
export async function connectGoogle(
  kind: GoogleKind,
  folders: readonly string[],
): Promise<GoogleClient> {
  const { clientFile, tokenFile } = findGoogleFiles(kind, folders)
  if (!clientFile) throw new Error(`${CLIENT_FILE} missing`)
  if (!tokenFile) throw new Error(`${kind} token missing`)
  const token = await readSecret(tokenFile)
  const client = clientBlock(await readSecret(clientFile), CLIENT_BLOCKS[kind], token.client_id)
  return createGoogleClient(client, token, (fields) => saveToken(tokenFile, fields))
}

/** Other programs renew the same token, and the file may hold more than one needs. */
async function saveToken(file: string, fields: object): Promise<void> {
  try {
    await writeCred(file, { ...(await readSecret(file)), ...fields })
  } catch {
    // The new token works until the app ends; the next one is asked for with the old.
  }
}

/** What the parser says of a broken file quotes it. */
async function readSecret(file: string): Promise<Record<string, unknown>> {
  const contents = await readCredJson(file).catch(() => null)
  if (!isRecord(contents)) throw new Error(`${basename(file)} cannot be read`)
  return contents
}
