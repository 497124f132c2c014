// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import type { MailAssistantReply } from './assistant.ts'
import type { MailDraft } from './drafts.ts'
import { MailComposer } from './MailComposer.tsx'

test('a draft that took a while leaves the focus where the operator has gone on', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  let answer = (_reply: MailAssistantReply) => {}
  const oskin = {
    available: true,
    unavailableReason: '',
    busy: false,
    request: () => new Promise<MailAssistantReply>((resolve) => (answer = resolve)),
    onApplied() {},
    isWanted: false,
    onAsked() {},
  }
  const nothing = () => {}
  const page = document.body.appendChild(document.createElement('div'))
  const list = document.body.appendChild(document.createElement('button'))
  await act(async () =>
    createRoot(page).render(
      <MailComposer
        draft={{ mode: 'new', to: '', cc: '', subject: '', body: '' } as MailDraft}
        visits={0}
        oskin={oskin}
        onChange={nothing}
        onSend={nothing}
        onClose={nothing}
        onDiscard={nothing}
      />,
    ),
  )
  const [to, , message] = page.querySelectorAll('textarea')
  const ask = [...page.querySelectorAll('button')].find(({ textContent }) =>
    /Draft/.test(textContent),
  )!
  const focusedAfter = async (left: HTMLElement) => {
    act(() => ask.click())
    left.focus()
    await act(async () => answer({ ok: true, text: 'Dear Ann' } as MailAssistantReply))
    await new Promise(requestAnimationFrame)
    return document.activeElement
  }
  expect(await focusedAfter(ask)).toBe(message)
  expect(await focusedAfter(to!)).toBe(to)
  expect(await focusedAfter(list)).toBe(list)
})
