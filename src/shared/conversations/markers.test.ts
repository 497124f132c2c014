import { expect, test } from 'vitest'
import {
  extractSuggestModeMarker,
  hideUnfinishedSuggestion,
  isLostSession,
  splitBoardroomSeats,
  takeFinalSuggestion,
} from './markers.ts'

const isSeat = (id: string) => ['oskin', 'penfra'].includes(id)

test.each([
  [
    'First.\n@@seat:penfra@@\nRunway is fine.\n\n @@seat:oskin@@ \r\nThen we ship.\n@@seat:nobody@@\nToday.',
    [
      [null, 'First.'],
      ['penfra', 'Runway is fine.'],
      ['oskin', 'Then we ship.'],
      ['oskin', 'Today.'],
    ],
  ],
  [
    'Mail a@@b.example, not @@seat:oskin@@ in a line',
    [[null, 'Mail a@@b.example, not @@seat:oskin@@ in a line']],
  ],
  ['@@seat:oskin@@\nYes.\n@@seat:pen', [['oskin', 'Yes.']]],
  ['@@seat:oskin@@\nYes.\n@', [['oskin', 'Yes.']]],
  ['@@se', [[null, '']]],
  ['Yes.@@seat:pen', [[null, 'Yes.']]],
  ['Yes@@seat:pen', [[null, 'Yes']]],
])('%j is parted by speaker', (reply, parts) => {
  expect(splitBoardroomSeats(reply, isSeat).map(({ seat, text }) => [seat, text])).toEqual(parts)
})

test('a line of marks alone is no endless search', () => {
  const reply = `${'@'.repeat(100_000)}!`
  expect(splitBoardroomSeats(reply, isSeat)).toEqual([{ seat: null, text: reply }])
})

test('suggestions leave the reply, and none shows half written', () => {
  const line = '[[suggest-mode:work|a build]]'
  expect(extractSuggestModeMarker(`Sure.\n\n${line}\n\nMore.\n ${line.toUpperCase()}\n`)).toEqual({
    text: 'Sure.\n\nMore.',
    reason: 'A BUILD',
  })
  for (let length = 1; length < line.length; length += 1) {
    expect(hideUnfinishedSuggestion(`Sure.\n${line.slice(0, length)}`)).toBe('Sure.\n')
  }
  expect(hideUnfinishedSuggestion('Sure.\n[a link](there)')).toBe('Sure.\n[a link](there)')
})

test('a whole reply suggests at its very end alone, in at most 300 characters', () => {
  const suggest = (length: number) => `[[suggest-mode:work|${'x'.repeat(length)}]]`
  expect(takeFinalSuggestion(`Sure.\n ${suggest(300)} \n`)).toEqual({
    text: 'Sure.',
    reason: 'x'.repeat(300),
  })
  expect(takeFinalSuggestion(suggest(1))).toEqual({ text: '', reason: 'x' })
  for (const reply of [suggest(301), `${suggest(1)} More.`]) {
    expect(takeFinalSuggestion(reply)).toEqual({ text: reply, reason: null })
  }
})

test.each([
  ['No conversation found with session ID: 1 (limit)', true],
  ['Could not resume', true],
  ['Session limit reached ∙ resets 5pm', false],
  ['Out of memory', false],
])('%s', (message, isLost) => {
  expect(isLostSession(message)).toBe(isLost)
})
