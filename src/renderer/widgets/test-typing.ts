import { act } from 'react'

/** Enters a value in a way that React notices: it passes over one that a script just sets. */
export async function enter(field: Element | null, value: string): Promise<void> {
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!
  const type = field!.tagName === 'SELECT' ? 'change' : 'input'
  await act(async () => {
    set!.call(field, value)
    field!.dispatchEvent(new Event(type, { bubbles: true }))
  })
}
