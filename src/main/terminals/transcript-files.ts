import { constants, readSync } from 'node:fs'
import { basename, join } from 'node:path'
import { compareText } from '../../shared/compare.ts'
import type { SessionMeta } from '../../shared/terminals/types.ts'
import { record, text } from '../../shared/values.ts'
import { readFolder } from '../application/storage/files.ts'
import { readRegularFileSync, withRegularFile } from '../application/storage/regular-files.ts'

const FRONT_MATTER = /^---\n([\s\S]*?)\n---(?:\n|$)/
/** Years of transcripts are listed at once, so only the part that can hold front matter is read. */
const HEAD_BYTES = 16 * 1024

export function listSessionMetas(folder: string, filter: unknown): SessionMeta[] {
  const { agent, surface } = record(filter)
  const rows: SessionMeta[] = []
  for (const { name: file } of readFolder(folder)) {
    if (!file.endsWith('.md')) continue
    const path = join(folder, file)
    const fields = readFrontMatter(path)
    if (!fields) continue
    if (agent && (fields.agent ?? '') !== agent) continue
    if (surface && (fields.surface ?? '') !== surface) continue
    rows.push({
      file,
      path,
      id: fields.id || basename(file, '.md'),
      title: fields.title || file,
      agent: fields.agent ?? '',
      client: fields.client || '_global',
      surface: fields.surface || 'terminal',
      source: fields.source ?? '',
      started: fields.started ?? '',
      ended: fields.ended ?? '',
      exit: fields.exit ?? '',
      truncated: fields.truncated === 'true',
    })
  }
  return rows.sort((a, b) => compareText(b.started, a.started))
}

/** The name counts alone, so that a page can't reach outside the folder. */
export function readSession(folder: string, file: unknown): { file: string; content: string } {
  const name = basename(text(file))
  if (!name.endsWith('.md')) throw new Error('invalid session file')
  return { file: name, content: readRegularFileSync(join(folder, name)).toString('utf8') }
}

function readFrontMatter(path: string): Record<string, string> | null {
  try {
    const block = FRONT_MATTER.exec(readHead(path))?.[1] ?? ''
    const fields: Record<string, string> = Object.create(null)
    for (const [, name, value] of block.matchAll(/^([A-Za-z_]+):(.*)$/gm)) {
      fields[name!] = value!.trim()
    }
    return fields
  } catch {
    return null
  }
}

function readHead(path: string): string {
  return withRegularFile(path, constants.O_RDONLY, (file) => {
    const head = Buffer.allocUnsafe(HEAD_BYTES)
    return head.toString('utf8', 0, readSync(file, head, 0, HEAD_BYTES, 0))
  })
}
