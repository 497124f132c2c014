import { constants, existsSync, type Stats } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join, normalize } from 'node:path'
import type { RelatedFileKind } from '../../../shared/operations/model.ts'
import { codeIn, stripMd } from '../../../shared/schedules/inline-markdown.ts'
import { workspaceFileAliases } from '../../application/core/core-places.ts'
import { safeStat } from '../../application/storage/files.ts'
import { isInside } from '../../workspaces/path-boundary.ts'
import { SCRIPT_ENDING } from '../collection/job-commands.ts'
import type { EngineFrame } from '../core/frame.ts'

/** A relative reference must begin its word: the tail of a longer path on some host is none. */
const REFERENCE =
  /\/Users\/[^\s`'"|]+|(?<![\w./~@:+-])(?:tessellar|scripts|agents|clients|orrelin-mind|reports|strategy|creative|data|logs)\/[\p{L}\p{M}\p{N}_./~@:+-]+/gu

/** The files a text names, in order of appearance. */
export function extractPathRefs(text: string): string[] {
  const references = [...text.matchAll(REFERENCE)].map(([match]) =>
    endOfName(match.replace(/(?<![),.;:])[),.;:]+$/, '')),
  )
  return [...new Set(references)].filter((reference) => reference !== '')
}

/** Cuts a path at its extension, where languages without blanks go on with the sentence. */
function endOfName(reference: string): string {
  if (!/[^\p{ASCII}]/u.test(reference) || reference.startsWith('/')) return reference
  return /^.*?\.[a-z0-9]+(?!\p{ASCII})/iu.exec(reference)?.[0] ?? ''
}

/** Files move: an old reference still finds the file where it lives now. */
export function resolveReference(frame: EngineFrame, reference: string): string | null {
  if (!reference) return null
  if (isAbsolute(reference)) return normalize(reference)
  const bases = [frame.coreRoot, frame.workspaceRoot, frame.engineRoot]
  const candidates = workspaceFileAliases(reference, frame.site.legacyClientRoot).flatMap((alias) =>
    bases.map((base) => join(base, alias)),
  )
  return candidates.find((path) => existsSync(path)) ?? candidates[0] ?? frame.coreRoot
}

export function kindOfPath(path: string): RelatedFileKind {
  if (/\.plist$/i.test(path)) return 'plist'
  if (path.includes('/logs/') || /\.(?:log|jsonl|txt)$/i.test(path)) return 'log'
  if (/\/agents\/prompts\/|\/skills\/|SKILL\.md$/.test(path)) return 'skill'
  return /\/(?:reports|strategy|creative|data)\//.test(path) ? 'artifact' : 'source'
}

const PATH_WORD = '[\\w./~@:+-]+'
const BARE_COMMAND = new RegExp(
  `\\b(?:bash|node|python3?|brackwell)\\s+${PATH_WORD}(?:\\s+[\\w./~@:+="'-]+){0,8}`,
  'i',
)

const SCRIPT = new RegExp(String.raw`[\p{L}\p{M}\p{N}_-]${SCRIPT_ENDING}`, 'iu')
const PRODUCT = /^[A-Z]\w*\.js$/
/** Words with a slash that are no path: web addresses, and products as in "Vue.js/React.js". */
const NO_PATH = /:\/\/|^\W*[A-Z]\w*\.js\//

/** Whether a text names a script, in backticks or with its folder: "Next.js" alone is a product. */
export function namesScript(text: string): boolean {
  const inFolders = text
    .split(/\s+/)
    .filter((word) => !NO_PATH.test(word))
    .flatMap((path) => path.split('/').slice(1))
  return inFolders.some((file) => SCRIPT.test(file)) || codeIn(text).some(isScript)
}

function isScript(code: string): boolean {
  const words = code.split(/\s+/).filter((word) => !NO_PATH.test(word))
  return words.some((word) => SCRIPT.test(word)) && !PRODUCT.test(code)
}

/** Whether code is a command. A single word must be a known program: `/srv/photos` may be a folder. */
function isCommand(frame: EngineFrame, code: string): boolean {
  const [program = '', ...rest] = code.split(/\s+/).filter((word) => !word.includes('='))
  // Neither the folder `Kunden 2026` nor the words `the notes` begin with a program's name.
  const mayStart = /^(?:.*\/)?[a-z][^/]*$/.test(program) && !/^(?:the|an?)$/.test(program)
  if (!mayStart || findFile(frame, code)?.isDirectory()) return false
  return rest.length > 0 || /(?:^|\/)s?bin\/[^/]+$/.test(program) || isProgram(frame, program)
}

function isProgram(frame: EngineFrame, path: string): boolean {
  const file = path.includes('/') ? findFile(frame, path) : null
  return file?.isFile() === true && (file.mode & constants.S_IXUSR) !== 0
}

/** Only in the Core's parent folder and the home folder: a drive that is away would hold up all else. */
function findFile(frame: EngineFrame, reference: string): Stats | null {
  const path = resolveReference(frame, reference.replace(/^~(?=\/)/, homedir()))
  const isNear = path && [frame.workspaceRoot, homedir()].some((root) => isInside(path, root))
  return isNear ? safeStat(path) : null
}

/** The command a job seems to run. It is only ever shown. */
export function previewCommand(frame: EngineFrame, text: string): string {
  const commands = codeIn(text)
    .map((code) => code.trim())
    .filter((code) => isScript(code) || isCommand(frame, code))
  return (
    commands.find((command) => /bash|node|python|brackwell/i.test(command)) ??
    BARE_COMMAND.exec(stripMd(text))?.[0] ??
    commands[0] ??
    ''
  )
}
