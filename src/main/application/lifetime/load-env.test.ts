import { expect, test } from 'vitest'
import { temporaryFolder } from '../test-folder.ts'
import { loadDotEnv, parseEnv } from './load-env.ts'

test.each([
  ['A=1\r\nA=2', { A: '2' }],
  ['  NAME = some words  ', { NAME: 'some words' }],
  ['# A=1\n\nno assignment\n=nameless', {}],
  [`A="it's"\nB='x'\nC="half\nD="`, { A: "it's", B: 'x', C: '"half', D: '"' }],
  ['A=b=c\nexport B=1', { A: 'b=c', 'export B': '1' }],
])('%j', (text, values) => {
  expect(parseEnv(text)).toEqual(values)
})

test('fills in unset variables only, and an empty one is set', () => {
  const environment: NodeJS.ProcessEnv = { REAL: 'real', EMPTY: '' }
  const folder = temporaryFolder({ '.env': 'REAL=file\nEMPTY=file\nNEW=file' })
  expect(loadDotEnv(folder, environment)).toEqual(['NEW'])
  expect(environment).toEqual({ REAL: 'real', EMPTY: '', NEW: 'file' })
  expect(loadDotEnv(`${folder}/nowhere`, environment)).toEqual([])
})
