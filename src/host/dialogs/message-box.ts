/*
 * Draws a message box whose buttons submit their own index, and reads that index back as the
 * answer.
 */
import type { MessageBoxOptions } from '../api.ts'
import type { DialogStep } from './dialog-window.ts'
import { escapeHtml } from './html.ts'

/**
 * Without a `cancelIndex` the last button counts as cancel: index 2 of three.
 */
export const cancelIndexOf = ({ cancelIndex, buttons }: MessageBoxOptions): number =>
  cancelIndex ?? buttons.length - 1

export function messageBoxStep(options: MessageBoxOptions, url: URL): DialogStep<number> {
  const choice = Number(url.searchParams.get('choice') ?? Number.NaN)
  // The first load has no choice, so the index is NaN and finds no button. An index out of range,
  // such as 7 of two buttons, draws the page again too.
  if (options.buttons[choice] !== undefined) return { answer: choice }
  const focused = options.defaultIndex ?? 0
  const buttons = options.buttons.map((label, index) => {
    const look = index === focused ? ' class="main" autofocus' : ''
    return `<button name="choice" value="${index}"${look}>${escapeHtml(label)}</button>`
  })
  return {
    title: options.title,
    body: `<main role="alertdialog" aria-labelledby="message" aria-describedby="detail">
<div class="kind ${options.type}"><h1 id="message">${escapeHtml(options.message)}</h1>
<p id="detail" class="detail">${escapeHtml(options.detail ?? '')}</p></div>
<form class="row end">${buttons.join('')}</form></main>`,
  }
}
