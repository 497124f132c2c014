import { expect, test } from 'vitest'
import { mergeTexts } from './text-difference.ts'

const LIST = 'Clay\nGlaze\nKiln\n'
test.each([
  ['apart', 'Red clay\nGlaze\nKiln\n', 'Clay\nGlaze\nNew kiln\n', 'Red clay\nGlaze\nNew kiln\n'],
  ['at the end', `${LIST}Wheel`, `${LIST}Brush`, `${LIST}Wheel\nBrush`],
  [
    'in one line',
    'Clay\nBlue glaze\nKiln\n',
    'Clay\nGreen\nKiln\n',
    'Clay\nBlue glaze\nGreen\nKiln\n',
  ],
  ['alike', `${LIST}Wheel`, `${LIST}Wheel`, `${LIST}Wheel`],
  ['in one of them', LIST, `${LIST}Wheel`, `${LIST}Wheel`],
])('what two changed %s stands in the text of both', (_where, theirs, own, merged) => {
  expect(mergeTexts(LIST, theirs, own)).toBe(merged)
  expect(mergeTexts('', theirs, '')).toBe(theirs)
})
