import type { Page } from 'playwright-core'

/** Reloads a page that has running work, and answers the question. Returns what the question says. */
export async function askToReload(page: Page, answer: 'Reload' | 'Cancel'): Promise<string> {
  const opened = page.context().waitForEvent('page')
  await page.evaluate(() => void setTimeout(() => location.reload()))
  const question = await opened
  const text = await question.locator('.detail').innerText()
  const closed = question.waitForEvent('close')
  const loaded = answer === 'Reload' && page.waitForEvent('load')
  // The window closes under the press that answers it.
  await question
    .getByRole('button', { name: answer })
    .click()
    .catch(() => {})
  await Promise.all([closed, loaded])
  return text
}
