import { capitalizeWords } from '../../../shared/capitalize-words.ts'
import { cutText } from '../../../shared/cut-text.ts'
import { visibleSigns } from '../../../shared/visible-signs.ts'

const LONGEST_LABEL = 20

/** A file's or folder's name as a caption; empty when nothing of it can be read out. */
export function pretty(name: string): string {
  const isDotFolder = name.lastIndexOf('.') === 0
  const words = visibleSigns(isDotFolder ? name : name.replace(/\.[a-z0-9]+$/i, ''))
    .replace(/^[._]+/, '')
    .replace(/[-_]+/g, ' ')
    .replace(/\s+\d{4}(?:[ -]\d{2}){0,2}$/, '')
    .replace(/\s+/g, ' ')
    .trim()
  const label = capitalizeWords(words)
  return label.length > LONGEST_LABEL ? `${cutText(label, LONGEST_LABEL - 1).trim()}…` : label
}
