const PALETTE = [
  '#34a98a',
  '#4cc9f0',
  '#ff6ec7',
  '#ffd166',
  '#b892ff',
  '#80ed99',
  '#f78c6b',
  '#a0c4ff',
  '#55d6be',
  '#9ecbff',
  '#f4b447',
  '#7dd3fc',
]

/** A folder keeps its colour when it is connected again. */
export function colorForName(name: string): string {
  const text = name || 'workspace'
  let hash = 0
  for (let index = 0; index < text.length; index += 1) {
    hash = (Math.imul(hash, 31) + text.charCodeAt(index)) >>> 0
  }
  return PALETTE[hash % PALETTE.length]!
}
