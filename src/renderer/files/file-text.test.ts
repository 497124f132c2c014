import { expect, test } from 'vitest'
import { difference } from '../../shared/text-difference.ts'
import { documentLink, headingSlug } from './document-links.ts'
import { fileDisplay, isEditableName } from './file-kinds.ts'
import { lineEndingOf } from './line-endings.ts'

test.each([
  ['a.JPG', 'image', false],
  ['film.mp4', 'outside', false],
  ['photo.heic', 'text', false],
  ['run.log', 'text', false],
  ['README.MD', 'text', true],
  ['md', 'text', false],
])('%s opens as %s, editable: %s', (name, display, editable) => {
  expect([fileDisplay(name), isEditableName(name)]).toEqual([display, editable])
})

test.each([
  ['', '\n'],
  ['a\nb\n', '\n'],
  ['a\r\nb\r\n', '\r\n'],
  ['a\rb', '\r'],
  ['a\r\nb\n', 'mixed'],
])('the line ending of %j', (text, ending) => {
  expect(lineEndingOf(text)).toBe(ending)
})

test.each([
  ['abc', 'abXc'],
  ['aaa', 'aa'],
  ['same', 'same'],
  ['', 'new'],
  ['old', ''],
  ['abab', 'ababab'],
])('the difference turns %j into %j', (before, after) => {
  const { from, to, insert } = difference(before, after)
  expect(before.slice(0, from) + insert + before.slice(to)).toBe(after)
  expect(to).toBeGreaterThanOrEqual(from)
})

test.each([
  ['https://example.com', { kind: 'web', url: 'https://example.com' }],
  ['#the-plan', { kind: 'heading', slug: 'the-plan' }],
  ['../b%20c.md#x', { kind: 'file', path: '/w/b c.md' }],
  ['./d.md', { kind: 'file', path: '/w/docs/d.md' }],
  ['/etc/hosts', { kind: 'file', path: '/etc/hosts' }],
  ['100%.md', { kind: 'file', path: '/w/docs/100%.md' }],
])('a link to %s', (href, link) => {
  expect(documentLink(href, '/w/docs')).toEqual(link)
})

test('a heading is linked by its words', () => {
  expect(headingSlug('What’s new, in 2.0?')).toBe('whats-new-in-20')
})
