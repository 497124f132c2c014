import { useCallback, useEffect, useState } from 'react'
import type { ClaudeAuthStatus } from '../../shared/agents/claude-auth.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'

type Subscriber = (status: ClaudeAuthStatus) => void

/** One answer for the whole page: the probe starts the coding agent's program, which takes seconds. */
export function createClaudeAuthStatusStore(ask: () => Promise<ClaudeAuthStatus>) {
  let status: ClaudeAuthStatus | null = null
  let request: Promise<ClaudeAuthStatus> | null = null
  const subscribers = new Set<Subscriber>()

  function publish(next: ClaudeAuthStatus): ClaudeAuthStatus {
    status = next
    request = null
    for (const subscriber of subscribers) {
      try {
        subscriber(next)
      } catch {
        // One broken screen must not keep the others waiting.
      }
    }
    return next
  }

  async function probe(): Promise<ClaudeAuthStatus> {
    try {
      const answer = await ask()
      return publish({
        ...answer,
        ok: !!answer.ok,
        installed: !!answer.installed,
        authenticated: !!answer.authenticated,
      })
    } catch (error) {
      const message = errorMessage(error)
      return publish({ ok: false, installed: false, authenticated: false, error: message })
    }
  }

  return {
    current: () => status,
    /** Never fails. Callers share a request in flight, forced or not. */
    async fetch(force = false): Promise<ClaudeAuthStatus> {
      if (!force && status) return status
      request ??= probe()
      return request
    },
    subscribe(subscriber: Subscriber): () => void {
      subscribers.add(subscriber)
      return () => subscribers.delete(subscriber)
    },
  }
}

const claudeAuthStatusStore = createClaudeAuthStatusStore(() => kelvoOS.claudeAuthStatus())

const fetchClaudeAuthStatus = claudeAuthStatusStore.fetch

export function useClaudeAuthStatus() {
  const [status, setStatus] = useState(claudeAuthStatusStore.current)
  useEffect(() => {
    const unsubscribe = claudeAuthStatusStore.subscribe(setStatus)
    void fetchClaudeAuthStatus().then(setStatus)
    return unsubscribe
  }, [])
  const refresh = useCallback((force = true) => fetchClaudeAuthStatus(force), [])
  return { status, refresh }
}

export function isClaudeSignedIn(status: ClaudeAuthStatus | null): boolean {
  return !!status?.installed && status.authenticated
}
