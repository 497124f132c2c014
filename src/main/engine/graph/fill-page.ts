import { readFileSync } from 'node:fs'
import type { ConstellationModel } from '../../../shared/constellation/model-types.ts'
import { readText } from '../../application/storage/files.ts'

export interface GraphPage {
  /** The path of the HTML page, which has places for the renderer and the graph. */
  page: string
  renderer: string
}

/** A graph's document, complete in itself: it has no way to load anything. */
export function fillPage(files: GraphPage, model: ConstellationModel): string {
  const renderer = readText(files.renderer)
  if (renderer === null) throw new Error('graph-client renderer not found')
  // Given as functions, since a text there may hold patterns that mean something to `replace`.
  return readFileSync(files.page, 'utf8')
    .replace('/*__CLIENT__*/', () => renderer)
    .replace('"__KELVO_DATA__"', () => safeJsonForScript(model))
}

const SCRIPT_ESCAPES: Record<string, string> = {
  '<': '\\u003c',
  '>': '\\u003e',
  '&': '\\u0026',
  '\u2028': '\\u2028',
  '\u2029': '\\u2029',
}

/** JSON that can stand in a `<script>`: it evaluates to the same value, and can't end the script. */
export function safeJsonForScript(value: unknown): string {
  return JSON.stringify(value).replace(
    /[<>&\u2028\u2029]/g,
    (character) => SCRIPT_ESCAPES[character]!,
  )
}
