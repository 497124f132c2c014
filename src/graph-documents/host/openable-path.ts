import { SPACED_LETTERS } from '../../shared/spaced-letters.ts'

const IN_NAME = `${SPACED_LETTERS}\\d_@.-`
const NAME = `[${IN_NAME}]+`
/** Where two endings fit, the longer one must come first, such as `jsonl` before `json`. */
const EXTENSIONS =
  'md|jsonl|json|js|cjs|mjs|tsx|ts|sh|html|css|txt|png|jpg|jpeg|webp|mp4|csv|yml|yaml'
/** Tried from the start of a path alone: what fails there fails from every later place in it. */
const openableFilePattern = new RegExp(
  `(?<![${IN_NAME}]/?)${NAME}(?:/${NAME})*\\.(?:${EXTENSIONS})`,
  'iu',
)

/** The first file that a row of the info panel speaks of. */
export function openablePath(text: string): string | null {
  return openableFilePattern.exec(text.replace(/^\s*•\s*/, ''))?.[0] ?? null
}
