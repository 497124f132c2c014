import { expect, test } from 'vitest'
import { mergeTexts } from './text-difference.ts'

const LIST = 'Clay\nGlaze\nKiln'
test.each([
  ['apart', LIST, 'Red clay\nGlaze\nKiln', 'Clay\nGlaze\nNew kiln', 'Red clay\nGlaze\nNew kiln'],
  [
    'around each other',
    LIST,
    'Red clay\nGlaze\nNew kiln',
    'Clay\nBlue glaze\nKiln',
    'Red clay\nBlue glaze\nNew kiln',
  ],
  ['in a new line', LIST, `${LIST}\nWheel`, `${LIST}\nBrush`, `${LIST}\nWheel\nBrush`],
  ['after the last break', 'Clay\n', 'Clay\nWheel', 'Clay\nBrush', 'Clay\nWheel\nBrush'],
  [
    'at the end of a line',
    'Call Ines',
    'Call Ines, then pay',
    'Call Ines today',
    'Call Ines, then pay today',
  ],
  [
    'at both ends of a line',
    'Call Ines',
    'Now call Ines',
    'Call Ines today',
    'Now call Ines today',
  ],
  ['at the end of a line and below it', 'Ask', 'Ask\nCall', 'Ask Ines', 'Ask Ines\nCall'],
  ['before the same line', 'Ask', 'Now ask\nAsk', 'Clay:\nAsk', 'Now ask\nClay:\nAsk'],
  [
    'in many places',
    LIST,
    'Clay\nBrush\nGlaze\nKiln\nWheel',
    'Clay\nGlaze, blue\nKiln 5',
    'Clay\nBrush\nGlaze, blue\nKiln 5\nWheel',
  ],
  ['from nothing', '', 'Clay', 'Brush', 'Clay\nBrush'],
  ['one on top of the other', 'Ask', 'Ask for clay', 'Ask for clay today', 'Ask for clay today'],
  ['in one word', 'Pay 5\nCall', 'Pay 50\nCall', 'Pay 51\nCall', 'Pay 50\nPay 51\nCall'],
  ['by taking it away', LIST, 'Clay\nKiln', 'Clay\nBlue glaze\nKiln', 'Clay\nBlue glaze\nKiln'],
  ['by taking all away', 'Clay', '', 'Clay and glaze', 'Clay and glaze'],
  ['alike', LIST, 'Wheel', 'Wheel', 'Wheel'],
  ['in one of them', LIST, LIST, 'Wheel', 'Wheel'],
])('what two changed %s stands in the text of both', (_where, base, theirs, own, merged) => {
  expect(mergeTexts(base, theirs, own)).toBe(merged)
  expect(mergeTexts(base, theirs, base)).toBe(theirs)
})
