import { basename, join, relative } from 'node:path'
import { visibleSigns } from '../../../shared/visible-signs.ts'
import type { EngineFrame } from '../core/frame.ts'
import { listFiles, newestFiles } from '../core/reading.ts'

/** A report-like file that some automation may have written. */
export interface ArtifactRecord {
  path: string
  rel: string
  label: string
  mtimeMs: number
  words: Set<string>
}

const ARTIFACTS_KEPT = 300
const CONTENT_FOLDERS = ['reports', 'strategy', 'creative', 'data']

export function discoverArtifacts(frame: EngineFrame): ArtifactRecord[] {
  const legacy = frame.site.legacyClientRoot
  const folders = [
    'orrelin-mind/archive/reports',
    'orrelin-mind/runtime/outreach',
    ...(legacy ? CONTENT_FOLDERS.map((folder) => join(legacy, folder)) : []),
    ...CONTENT_FOLDERS,
  ]
  const files = folders
    .flatMap((folder) => listFiles(join(frame.coreRoot, folder), 2))
    .filter((file) => /\.(?:md|json|jsonl|csv|txt)$/i.test(file))
  return newestFiles(files, ARTIFACTS_KEPT).map(({ path, updatedMs }) => {
    const rel = relative(frame.workspaceRoot, path)
    return {
      path,
      rel,
      label: visibleSigns(basename(path)),
      mtimeMs: updatedMs,
      words: longWords(rel),
    }
  })
}

/** Two shared words make a match: one is too often a coincidence. */
export function matchArtifacts(artifacts: ArtifactRecord[], text: string): ArtifactRecord[] {
  const words = longWords(text)
  return artifacts.filter((artifact) => {
    let shared = 0
    for (const word of artifact.words) if (words.has(word)) shared += 1
    return shared >= 2
  })
}

function longWords(text: string): Set<string> {
  return new Set(text.toLowerCase().match(/[a-z0-9]{5,}/g))
}
