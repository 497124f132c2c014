import { once } from 'node:events'
import { cpSync, mkdirSync, readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { newestBuild, publishBuild, removeOldBuilds } from '../scripts/builds.mjs'
import { temporaryFolder } from '../src/main/application/test-folder.ts'
import { createFixtureCore } from '../stand-ins/fixture-core.ts'
import { launchApp, spawnApp } from '../stand-ins/real-app.ts'

const checkout = join(import.meta.dirname, '..')

test('an app whose checkout is updated runs on with its own files, which go after it', async () => {
  const folder = temporaryFolder({ 'app/package.json': '{}', 'app/src/any.ts': '' })
  const root = join(folder, 'app')
  const newest = newestBuild(checkout)
  const [running, next] = [newest, newest + 1]
  // Other apps run from the same build; their sockets in it come and go.
  const copy = { recursive: true, filter: (path: string) => !basename(path).startsWith('in-use-') }
  mkdirSync(join(root, 'dist'))
  for (const build of [running, next])
    cpSync(join(checkout, 'dist', `${newest}`), join(root, 'dist', `${build}`), copy)
  publishBuild(root, running)

  const program = join(root, 'dist', 'main', 'main.js')
  const core = createFixtureCore(join(folder, 'workspace', 'core'))
  const data = join(folder, 'data')
  const app = await launchApp(core, data, 'inherit', {}, program)
  try {
    publishBuild(root, next)
    await removeOldBuilds(root)

    await app.page.reload()
    await app.page.waitForFunction(() => 'kelvoOS' in window)
    const { ok } = await app.page.evaluate(() => window.kelvoOS.agentCensus())
    expect(ok).toBe(true)
    const session = await app.page.evaluate(() => window.kelvoOS.terminalCreate())
    expect(session).toHaveProperty('id')

    const opened = app.page.context().waitForEvent('page')
    const second = spawnApp(core, data, 0, { program, output: 'pipe' })
    expect(await once(second, 'exit')).toEqual([0, null])
    const notice = await opened
    await notice.getByText('Quit it first').waitFor()
  } finally {
    await app.stop()
  }
  await removeOldBuilds(root)
  expect(readdirSync(join(root, 'dist')).sort()).toEqual([`${next}`, 'main'])
})
