import { expect, it } from 'vitest'
import { parseTaskQuickAdd } from './quick-add.ts'

/** A Wednesday. */
const TODAY = '2026-01-07'
const MEMBERS = ['Oskin', 'Truvo', 'Ilvo', 'Ithra', 'Ana Maria Lund', 'Jonas', 'Zoë', 'דנה'].map(
  (name) => ({
    id: `agent:${name}`,
    name,
  }),
)

function parse(line: string, ignored: string[] = []) {
  const { title, tokens } = parseTaskQuickAdd(line, MEMBERS, ignored, TODAY)
  const found = tokens.map((token) => {
    if (token.kind === 'due') return token.dueKey
    return token.kind === 'owner' ? token.memberName : token.label
  })
  return [title, ...found]
}

it.each([
  [
    'Plan launch p2 #growth @tr fri',
    ['Plan launch', 'med priority', '#growth', 'Truvo', '2026-01-09'],
  ],
  ['Pay wed', ['Pay', '2026-01-14']],
  ['Pay +0d', ['Pay', '2026-01-07']],
  ['Pay +120d', ['Pay +120d']],
  ['p1 fix p3', ['fix p3', 'high priority']],
  ['x !HIGH !max P3', ['x !HIGH !max', 'low priority']],
  ['x jan 7', ['x', '2026-01-07']],
  ['x Jan  6', ['x', '2027-01-06']],
  ['x feb 30', ['x', '2026-02-30']],
  ['x mar 32 mar 0', ['x mar 32 mar 0']],
  ['maybe 3', ['', '2026-05-03']],
  ['x mar 5 today', ['x mar 5', '2026-01-07']],
  ['x @i @il', ['x @i', 'Ilvo']],
  ['x @lund', ['x', 'Ana Maria Lund']],
  ['x #a/b.c-d_e, y', ['x , y', '#a/b.c-d_e']],
  ['mail a@il.example', ['mail a@il.example']],
  ['Streichen #Büro', ['Streichen', '#Büro']],
  ['見積もり #日次レポート、', ['見積もり 、', '#日次レポート']],
  ["Clean #l'atelier", ['Clean', "#l'atelier"]],
  ['לשלם #מע"מ', ['לשלם', '#מע"מ']],
  ["x @il's #site's", ["x 's 's", 'Ilvo', '#site']],
  ['ask @Jürgen', ['ask @Jürgen']],
  ['ask @Jo', ['ask', 'Jonas']],
  ['ask @Zoe\u0308, p1', ['ask ,', 'Zoë', 'high priority']],
  ['לשלוח @דנה fri', ['לשלוח', 'דנה', '2026-01-09']],
  ['  ', ['']],
])('reads %j', (line, expected) => {
  expect(parse(line)).toEqual(expected)
})

it('leaves a dismissed token in the title', () => {
  expect(parse('call today', ['today'])).toEqual(['call today'])
})

it('sums up what it has recognised, and where it stands', () => {
  const { tokens, summary } = parseTaskQuickAdd('Plan p2 #growth', MEMBERS, [], TODAY)
  expect(summary).toBe('Recognized: med priority · #growth')
  expect(tokens).toMatchObject([
    { raw: 'p2', start: 5, end: 7 },
    { raw: '#growth', start: 8, end: 15 },
  ])
})
