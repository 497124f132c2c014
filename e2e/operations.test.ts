import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

let app: RealApp

beforeAll(async () => {
  app = await startRealApp()
})
afterAll(() => app?.stop())

test('the page gets a snapshot that changes only with the Core', async () => {
  const [first, second, third] = await app.page.evaluate(async () => {
    const { getSnapshot, runCommand } = window.kelvoOS
    const before = [await getSnapshot(), await getSnapshot()]
    await runCommand('skillsDoctor')
    return [...before, await getSnapshot()]
  })
  expect(first).toMatchObject({
    repo: { root: app.core },
    branches: { current: 'testing', flow: { ok: true } },
    kelvo: { schedule: { total: 12 } },
    workspaceMap: { nodes: { shop: { label: 'Web shop' } } },
  })
  expect(second?.revision).toBe(first?.revision)
  expect(third?.revision).not.toBe(first?.revision)
  expect(third?.commandLog[0]).toMatchObject({ event: 'command.completed' })
})

test('the page is as closed as the security posture says', async () => {
  const { page } = app
  const stated = await page.evaluate(async () => (await window.kelvoOS.getSnapshot()).security)
  const refused = page.waitForEvent('requestfailed', (request) => request.isNavigationRequest())
  const found = await page.evaluate(() => {
    const inline = document.createElement('script')
    inline.textContent = 'window.inlineScriptRan = true'
    document.head.append(inline)
    location.assign('https://outside.example/')
    return {
      nodeIntegration: 'process' in window || 'require' in window,
      contentSecurityPolicy: !('inlineScriptRan' in window),
    }
  })
  await refused
  expect(page.url()).toMatch(/\/index\.html$/)
  expect(await page.evaluate(() => 'kelvoOS' in window)).toBe(true)
  expect(stated.renderer).toMatchObject({ ...found, externalNavigationBlocked: true })
})
