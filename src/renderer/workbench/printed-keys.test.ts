import { expect, test } from 'vitest'
import { printKeys } from './printed-keys.ts'

/** What stands at these places without Shift. */
function layoutOf(keys: string) {
  const places = ['Backquote', 'BracketLeft', 'BracketRight', 'Digit6', 'Slash', 'Minus']
  return new Map(keys.split(' ').map((key, index) => [places[index]!, key]))
}

test.each([
  ['American', '` [ ] 6 / -', '⌘` / ⌘T', '⌘[ / ⌘]', '⌘⇧[ / ⌘⇧]', '⌘1…⌘6', '⇧/', '⌘]'],
  ['French', '² ^ $ - ! )', '⌘² / ⌘T', '⌘^ / ⌘$', '⌘⇧^ / ⌘⇧$', '⌘1…⌘⇧6', '?', '⌘$'],
  ['German', '^ ü + 6 - ß', '⌘^ / ⌘T', '⌘ü', '⌘⇧ü / ⌘⇧+', '⌘1…⌘6', '?', ''],
  ['Italian', "\\ è + 6 - '", '⌘D / ⌘T', '⌘è', '⌘⇧è / ⌘⇧+', '⌘1…⌘6', '?', ''],
  ['Hebrew', '; ] [ 6 . -', '⌘; / ⌘T', '⌘[ / ⌘]', '⌘⇧[ / ⌘⇧]', '⌘1…⌘6', '?', '⌘]'],
])('hints name the keys of a %s keyboard', (_name, keys, ...printed) => {
  const hints = ['⌘` / ⌘T', '⌘[ / ⌘]', '⌘⇧[ / ⌘⇧]', '⌘1…⌘6', '⇧/', '⌘]']
  expect(hints.map((hint) => printKeys(hint, layoutOf(keys)))).toEqual(printed)
})
