import { useEffect, useRef, useState } from 'react'
import type { MailAssistantReply } from './assistant.ts'

/** What the composer may ask of the assistant. */
export interface MailDraftAssist {
  available: boolean
  unavailableReason: string
  busy: boolean
  request: () => Promise<MailAssistantReply>
  onApplied: () => void
  /** The action palette asked for a draft: the composer requests it once, as soon as it can. */
  isWanted: boolean
  onAsked: () => void
}

type AssistPhase =
  | { name: 'idle' | 'busy' }
  /** There are words that a draft would replace. */
  | { name: 'confirm-fire' }
  /** A draft has come, but the operator went on writing. */
  | { name: 'confirm-apply'; text: string }
  | { name: 'error'; code: string; laneHint: boolean }

const IDLE: AssistPhase = { name: 'idle' }

/** A draft of the assistant's never takes the place of the operator's words unasked. */
export function useDraftAssist(
  oskin: MailDraftAssist,
  body: string,
  replaceBody: (text: string) => void,
) {
  const [phase, setPhase] = useState(IDLE)
  const [appliedText, setAppliedText] = useState<string | null>(null)
  const latest = useRef({ oskin, body, replaceBody })
  latest.current = { oskin, body, replaceBody }
  const isShown = useRef(true)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  function apply(text: string): void {
    latest.current.replaceBody(text)
    setAppliedText(text)
    setPhase(IDLE)
    latest.current.oskin.onApplied()
  }

  async function request(): Promise<void> {
    if (!latest.current.oskin.available) return
    const askedWith = latest.current.body
    setPhase({ name: 'busy' })
    const reply = await latest.current.oskin.request()
    if (!isShown.current) return
    if (!reply.ok) {
      const { error: code, laneHint } = reply
      setPhase(code === 'draft-in-flight' ? IDLE : { name: 'error', code, laneHint })
    } else if (!latest.current.body.trim() || latest.current.body === askedWith) apply(reply.text)
    else setPhase({ name: 'confirm-apply', text: reply.text })
  }

  function fire(): void {
    const isAsking = phase.name === 'confirm-fire' || phase.name === 'confirm-apply'
    if (!oskin.available || oskin.busy || phase.name === 'busy' || isAsking) return
    if (body.trim()) setPhase({ name: 'confirm-fire' })
    else void request()
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: it asks once, with what is there then.
  useEffect(() => {
    if (!oskin.isWanted || !oskin.available) return
    oskin.onAsked()
    fire()
  }, [oskin.isWanted, oskin.available])

  return {
    phase,
    /** The body holds the assistant's words, untouched. */
    isAssistants: appliedText !== null && appliedText === body,
    fire,
    request,
    apply,
    dismiss: () => setPhase(IDLE),
  }
}
