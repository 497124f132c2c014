import { createStore } from './store.ts'

export type ToastTone = 'ok' | 'warn' | 'bad'

interface ToastExtras {
  /** A second line: why, and what to do. */
  detail?: string
  /** A button that leads back, such as "Undo", or on. */
  action?: { label: string; run: () => void }
}

export interface ToastMessage extends ToastExtras {
  id: number
  text: string
  tone: ToastTone
}

/** Shows a text in passing, as a toast. Screen readers read it out, even if the same comes again. */
export type Say = (
  text: string,
  tone?: ToastTone,
  extras?: ToastExtras & { lastsMs?: number },
) => void

/** What the page or a screen says, `most` messages at a time. `<Toasts>` shows them. */
export function createToaster(usualMs: number, most = 1) {
  const { get, set, subscribe } = createStore<{ toasts: readonly ToastMessage[] }>({ toasts: [] })
  let lastId = 0

  const close = (id: number) => set({ toasts: get().toasts.filter((toast) => toast.id !== id) })
  const say: Say = (text, tone = 'ok', { lastsMs = usualMs, ...extras } = {}) => {
    lastId += 1
    set({ toasts: [...get().toasts, { id: lastId, text, tone, ...extras }].slice(-most) })
    setTimeout(close, lastsMs, lastId)
  }
  return { get, subscribe, say, close }
}

export type Toaster = ReturnType<typeof createToaster>
