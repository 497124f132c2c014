/**
 * A stand-in for the main process, for looking at the page in any browser:
 * `page.addInitScript(installFakeBridge, answers)`. It travels as text, so it uses nothing outside
 * itself. Members without an answer reject, as channels that aren't built do.
 */
export function installFakeBridge(answers: Record<string, unknown> = {}): void {
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  const calls: { member: string; args: unknown[] }[] = []
  const workspace = {
    id: '__brackwell__',
    name: 'Core (built-in)',
    path: null,
    color: '#34a98a',
    builtin: true,
    createdAt: '1970-01-01T00:00:00.000Z',
    lastOpenedAt: new Date().toISOString(),
  }
  const oneWay = ['terminalWrite', 'terminalConsumed', 'terminalResize', 'terminalSnapshotSave']
  const replies: Record<string, unknown> = {
    getConsent: { version: 1, acceptedAt: new Date().toISOString(), termsVersion: '2026-06-06' },
    getOnboardingState: { version: 2, completed: true, step: 0, answers: {} },
    listWorkspaces: { version: 1, activeId: workspace.id, workspaces: [workspace] },
    takeExternalOpenFiles: [],
    getWorkspaceNotifications: { ok: true, items: [], workspaces: 0 },
    listLiveSessions: { ok: true, sessions: [] },
    terminalRestoreSnapshot: { ok: false },
    ...answers,
  }

  function listen(member: string, listener: (payload: unknown) => void): () => void {
    const set = listeners.get(member) ?? new Set()
    listeners.set(member, set.add(listener))
    return () => set.delete(listener)
  }

  const bridge = new Proxy(
    {},
    {
      get(_target, member) {
        if (typeof member !== 'string' || member === 'then') return undefined
        if (/^on[A-Z]/.test(member)) {
          return (listener: (payload: unknown) => void) => listen(member, listener)
        }
        return (...args: unknown[]) => {
          calls.push({ member, args })
          if (oneWay.includes(member)) return undefined
          if (member in replies) return Promise.resolve(structuredClone(replies[member]))
          return Promise.reject(new Error(`${member} isn't built yet`))
        }
      },
    },
  )
  Object.assign(window, {
    kelvoOS: bridge,
    fakeBridge: {
      calls,
      replies,
      push: (member: string, payload?: unknown) => {
        for (const listener of listeners.get(member) ?? []) listener(payload)
      },
    },
  })
}
