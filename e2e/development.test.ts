import { cpSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { temporaryFolder } from '../src/main/application/test-folder.ts'
import { launchApp } from '../stand-ins/real-app.ts'

const checkout = join(import.meta.dirname, '..')

test('who works on the app sees its page, served from the sources', async () => {
  // A checkout of its own: this one's build belongs to the tests beside this.
  const folder = temporaryFolder()
  for (const name of [
    'package.json',
    'package-lock.json',
    'vite.config.ts',
    'scripts',
    'stand-ins',
    'src',
  ])
    cpSync(join(checkout, name), join(folder, name), { recursive: true })
  symlinkSync(join(checkout, 'node_modules'), join(folder, 'node_modules'))
  const dev = join(folder, 'scripts', 'dev.mjs')
  const app = await launchApp(join(folder, 'core'), join(folder, 'data'), 'inherit', {}, dev)
  try {
    await app.page.getByRole('heading', { name: 'Welcome to Orrelin OS' }).waitFor()
    expect(new URL(app.page.url()).hostname).toBe('127.0.0.1')
  } finally {
    await app.stop()
  }
})
