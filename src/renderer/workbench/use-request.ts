import { useCallback, useContext, useLayoutEffect, useRef } from 'react'
import useSWR, { mutate } from 'swr'
import { PanelSeenContext } from '../widgets/panel-seen.ts'

type Key = string | readonly (string | number)[]
type Failed = { ok: false; error?: string }

interface RequestOptions<Value> {
  /** Milliseconds after which it asks again, as long as it is seen. */
  every?: number
  /** False lets the request rest, as it does by itself while its panel or the page is hidden. */
  active?: boolean
  /** Milliseconds in which the last answer does for a panel seen again. By default almost `every`. */
  freshFor?: number
  /** Also while the page is hidden: its panel may be seen in a window of its own. */
  whileHidden?: boolean
  /** For state beside the components: called with each answer that counts. */
  onAnswer?: (value: Value) => void
}

interface RequestState<Value> {
  /** The last answer; it stays when a later request fails. */
  readonly value: Value | undefined
  readonly error: Error | undefined
  /** Nothing has been answered yet. */
  readonly isLoading: boolean
  /** An answer is awaited, whether the first or a newer one. */
  readonly isAsking: boolean
  /** Asks anew, whatever is under way; while hidden, once it is seen again. Never fails. */
  refresh: () => Promise<unknown>
}

/** Without `every`: a component that joins or is seen again keeps an answer younger than this. */
const FRESH_MS = 10_000

/** The key of the request whether the Core is there. */
export const CORE_CONNECTION = 'core-connection'

/**
 * Asks the main process and keeps the answer current. All components with the same key share one
 * answer, so the key names everything that the question depends on; null asks nothing. An answer
 * with `ok: false` becomes the error, and one that a newer request has overtaken is dropped.
 * A failure stays until the next poll; without polling, until somebody asks or the Core is back.
 */
export function useRequest<Answer>(
  key: Key | null,
  ask: () => Promise<Answer>,
  {
    every,
    active = true,
    // A little less than `every`: in this time, a request isn't sent but joins the last one.
    freshFor = (every ?? FRESH_MS) * 0.9,
    whileHidden = false,
    onAnswer,
  }: RequestOptions<Exclude<Answer, Failed>> = {},
): RequestState<Exclude<Answer, Failed>> {
  const isActive = useContext(PanelSeenContext) && active
  const asked = useSWR<Exclude<Answer, Failed>, Error>(
    isActive ? key : null,
    () => askLatest(JSON.stringify(key), ask),
    {
      refreshInterval: every,
      refreshWhenHidden: whileHidden,
      dedupingInterval: freshFor,
      focusThrottleInterval: every ?? FRESH_MS,
      shouldRetryOnError: every !== undefined,
      onErrorRetry: (_error, _key, _config, retry, options) => setTimeout(retry, every, options),
      // The main process is never away, whatever the network does.
      isOnline: () => true,
      onSuccess: (answer) => onAnswer?.(answer),
      // Notices a Core that is away for seconds only, whose return then repeats this request.
      onError: () => every === undefined && void refreshRequest(CORE_CONNECTION),
    },
  )
  const latestKey = useRef(key)
  const last = useRef(asked)
  useLayoutEffect(() => {
    latestKey.current = key
    if (isActive) last.current = asked
  })
  const refresh = useCallback(() => refreshRequest(latestKey.current), [])
  const shown = isActive ? asked : last.current
  // Getters: a component is drawn again only for changes of what it reads.
  return {
    get value() {
      return shown.data
    },
    get error() {
      return shown.error
    },
    get isLoading() {
      return shown.isLoading
    },
    get isAsking() {
      return shown.isValidating
    },
    refresh,
  }
}

/** Asks anew for all components that show the answer. If none does, the next one to show it asks. */
export function refreshRequest(key: Key | null): Promise<unknown> {
  return mutate(key)
}

export function refreshAllRequests(): Promise<unknown> {
  return mutate(() => true)
}

/** Counts the requests of each key. */
const counts = new Map<string, number>()

/** SWR drops an answer that a newer request has overtaken, but would show a failure. */
async function askLatest<Answer>(key: string, ask: () => Promise<Answer>) {
  const count = (counts.get(key) ?? 0) + 1
  counts.set(key, count)
  try {
    return unwrap(await ask())
  } catch (error) {
    if (counts.get(key) === count) throw error
    return undefined as never
  }
}

function unwrap<Answer>(answer: Answer): Exclude<Answer, Failed> {
  const { ok, error } = (answer ?? {}) as Partial<Failed>
  if (ok === false) throw new Error(error || 'unavailable')
  return answer as Exclude<Answer, Failed>
}
