import { expect, test } from 'vitest'
import { indentationOf } from './indentation.ts'

test.each([
  ['nothing indented', 'a;b\n1;2\n', '  '],
  ['tabs', 'a {\n\tb {\n\t\tc\n\t}\n}', '\t'],
  ['tabs with aligned comments', '/**\n * a\n */\nb {\n\tc\n}', '\t'],
  ['four spaces', 'a {\r\n    b {\r\n        c\r\n    }\r\n}', '    '],
  ['eight spaces', 'a {\n        b {\n                c\n        }\n}', '        '],
  ['a condition of two lines', 'if (a &&\n    b) {\n  c\n}', '  '],
  ['an argument below its bracket', 'call(a,\n     b)\nif (c) {\n    d\n}', '    '],
  ['a comment longer than the code', '/* a\n   b\n   c\n   d */\ne {\n  f\n}', '  '],
  ['keys beside the dash of their item', 'a:\n    - b: 1\n      c: 2\n      d: 3', '    '],
  ['a list within a list', '- a\n  - b\n', '  '],
  ['a numbered list within another', '1. a\n   1. b\n      1. c\n', '   '],
  ['mostly spaces', 'a {\n    b\n    c\n\td\n}', '    '],
])('a text with %s', (_name, text, unit) => {
  expect(indentationOf(text).most).toBe(unit)
})
