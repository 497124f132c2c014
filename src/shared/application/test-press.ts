/** "Meta+Shift+[" → the press a keyboard would report for it. */
export function press(chord: string) {
  const parts = chord.split('+')
  const key = parts.pop() || '+'
  return {
    key,
    code: '',
    metaKey: parts.includes('Meta'),
    ctrlKey: parts.includes('Ctrl'),
    altKey: parts.includes('Alt'),
    shiftKey: parts.includes('Shift'),
  }
}
