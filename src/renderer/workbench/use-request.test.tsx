// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { refreshRequest, useRequest } from './use-request.ts'

let root: Root
let drawn: string[]

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  drawn = []
  root = createRoot(document.createElement('div'))
})
afterEach(() => {
  act(() => root.unmount())
  vi.useRealTimers()
})

const draw = (content: ReactNode) => act(async () => root.render(content))
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))

interface ListProps {
  name: string
  ask: () => Promise<unknown>
  every?: number
  freshFor?: number
}

function List({ name, ask, ...options }: ListProps) {
  const { value, error, isLoading } = useRequest(name, ask, options)
  drawn.push(`${value ?? '-'}${error ? ` (${error.message})` : ''}${isLoading ? ' …' : ''}`)
  return null
}

test('whatever a newer request has overtaken is dropped, be it an answer or a failure', async () => {
  const answers: ((value: string | Promise<string>) => void)[] = []
  const ask = () => new Promise<string>((resolve) => answers.push(resolve))
  await draw(<List name="late" ask={ask} />)
  await act(async () => void refreshRequest('late'))
  await act(async () => void refreshRequest('late'))
  await act(async () => answers[2]!('new'))
  await act(async () => answers[0]!('old'))
  await act(async () => answers[1]!(Promise.reject(new Error('old'))))
  expect(drawn).toEqual(['- …', 'new'])
})

test('a refusal is the error, the last answer stays, and polling goes on', async () => {
  const ask = vi
    .fn<() => Promise<unknown>>()
    .mockResolvedValueOnce('first')
    .mockResolvedValueOnce({ ok: false, error: 'no right' })
    .mockResolvedValue('second')
  await draw(<List name="refused" ask={ask} every={1000} />)
  await pass(1000)
  expect(drawn.at(-1)).toBe('first (no right)')
  await pass(2000)
  expect(drawn.at(-1)).toBe('second')
})

test('components share an answer, and an equal one draws nothing again', async () => {
  const ask = vi.fn(async () => ['same'])
  await draw([1, 2].map((key) => <List key={key} name="shared" ask={ask} every={1000} />))
  expect(ask).toHaveBeenCalledTimes(1)
  drawn = []
  await pass(1000)
  expect(ask).toHaveBeenCalledTimes(2)
  expect(drawn).toEqual([])
})

test('what changed while a panel was hidden is asked for when it is seen', async () => {
  const ask = vi.fn(async () => 'a')
  const panel = (isSeen: boolean) => (
    <PanelSeenContext value={isSeen}>
      <List name="changed" ask={ask} />
    </PanelSeenContext>
  )
  for (const isSeen of [true, false, true]) {
    await draw(panel(isSeen))
    await pass(100)
  }
  expect(ask).toHaveBeenCalledTimes(1)
  await draw(panel(false))
  await refreshRequest('changed')
  await draw(panel(true))
  await pass(100)
  expect(ask).toHaveBeenCalledTimes(2)
})

test('a hidden panel neither asks nor draws, and asks at once when it is seen again', async () => {
  let count = 0
  const ask = async () => ++count
  const panel = (isSeen: boolean) => (
    <PanelSeenContext value={isSeen}>
      <List name="hidden" ask={ask} every={1000} />
    </PanelSeenContext>
  )
  await draw(panel(true))
  await draw(panel(false))
  drawn = []
  await pass(5000)
  expect([count, drawn]).toEqual([1, []])
  await draw(panel(true))
  await pass(100)
  expect(drawn).toEqual(['1', '2'])
})

test('a screen may want a new answer sooner than its next poll', async () => {
  const ask = vi.fn(async () => 'a')
  for (const isSeen of [true, false, true]) {
    await draw(
      <PanelSeenContext value={isSeen}>
        <List name="sooner" ask={ask} every={30_000} freshFor={1000} />
      </PanelSeenContext>,
    )
    await pass(1100)
  }
  expect(ask).toHaveBeenCalledTimes(2)
})
