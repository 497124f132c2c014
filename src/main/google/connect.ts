import { basename, join } from 'node:path'
import { isRecord } from '../../shared/values.ts'
import { credExists, readCredJson, writeCred } from '../workspaces/credentials.ts'
import { createGoogleClient, type GoogleClient } from './client.ts'
import { CLIENT_FILE, clientBlock } from './client-block.ts'
import { TOKEN_FILES } from './token-files.ts'

/** In which blocks of the client file the calendar and the tasks look for their client first. */
const CLIENT_BLOCKS = {
  calendar: ['googleCalendar', 'googleTasks', 'google_tasks', 'tasks'],
  tasks: ['googleTasks', 'google_tasks', 'tasks'],
} as const
type GoogleKind = keyof typeof CLIENT_BLOCKS

/** Finds the client file and this kind's token file, each in the first folder that has one. */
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

/** Changes only these fields of the token file: other programs use it too, and it may hold more. */
async function saveToken(file: string, fields: object): Promise<void> {
  try {
    await writeCred(file, { ...(await readSecret(file)), ...fields })
  } catch {
    // The new token works until the app ends; the next one is asked for with the old.
  }
}

/** Fails without the parser's message, which quotes a broken file, and so its secrets. */
async function readSecret(file: string): Promise<Record<string, unknown>> {
  const contents = await readCredJson(file).catch(() => null)
  if (!isRecord(contents)) throw new Error(`${basename(file)} cannot be read`)
  return contents
}
