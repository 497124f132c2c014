import { cutText } from '../../shared/cut-text.ts'
import type { ForgeStamp } from '../../shared/skills/governance.ts'

const STAMP_LENGTH = 120

/** When a skill was forged or built, and refreshed, as people note it in its document. */
export function parseForgeStamp(markdown: string): ForgeStamp {
  const forged = textBehind(/\bForged:\s*([^\n*·|]*)/, markdown)
  const built = textBehind(/\bBuilt:\s*([^\n*·|]*)/, markdown)
  const refreshed = textBehind(/\b(?:Last refresh|Refreshed):\s*([^\n*·|]*)/, markdown)
  return {
    kind: forged ? 'forged' : built ? 'built' : 'unknown',
    stamp: forged ?? built,
    refreshed: refreshed === '—' || refreshed === '-' ? null : refreshed,
  }
}

function textBehind(label: RegExp, markdown: string): string | null {
  return cutText(label.exec(markdown)?.[1]?.trim() ?? '', STAMP_LENGTH) || null
}
