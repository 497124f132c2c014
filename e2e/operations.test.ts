import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

let app: RealApp

beforeAll(async () => {
  app = await startRealApp()
})
afterAll(() => app?.stop())

test('the page gets a snapshot that changes only with the Core', async () => {
  const look = () => app.page.evaluate(() => window.kelvoOS.getSnapshot())
  let latest = await look()
  expect(latest).toMatchObject({
    repo: { root: app.core },
    branches: { current: 'testing', flow: { ok: true } },
    kelvo: { schedule: { total: 12 } },
    workspaceMap: { nodes: { shop: { label: 'Web shop' } } },
  })
  // A job that falls due between two looks is news too.
  await expect
    .poll(async () => {
      const { revision } = latest
      latest = await look()
      return latest.revision === revision
    })
    .toBe(true)
  await app.page.evaluate(() => window.kelvoOS.runCommand('skillsDoctor'))
  const changed = await look()
  expect(changed.revision).not.toBe(latest.revision)
  expect(changed.commandLog[0]).toMatchObject({ event: 'command.completed' })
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
