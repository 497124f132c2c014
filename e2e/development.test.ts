import { spawn } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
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
  // The development server keeps files of its own beside the packages.
  mkdirSync(join(folder, 'node_modules'))
  for (const name of readdirSync(join(checkout, 'node_modules')))
    if (!name.startsWith('.vite'))
      symlinkSync(join(checkout, 'node_modules', name), join(folder, 'node_modules', name))
  const dev = join(folder, 'scripts', 'dev.mjs')
  const app = await launchApp(join(folder, 'core'), join(folder, 'data'), 'inherit', {}, dev)
  try {
    await app.page.getByRole('heading', { name: 'Welcome to Orrelin OS' }).waitFor()
    expect(new URL(app.page.url()).hostname).toBe('127.0.0.1')
  } finally {
    await app.stop()
  }
})

test('npm alone can end the app, and leaves no settings to the npm of its terminals', async () => {
  const folder = temporaryFolder({
    'package.json': '{ "type": "module", "scripts": { "start": "node scripts/start.mjs" } }',
    'scripts/start.mjs': `import { runApp } from './run.mjs'\nprocess.exit(await runApp())`,
    'dist/main/main.js': `
      import { writeFileSync } from 'node:fs'
      process.once('SIGTERM', () => process.exit(writeFileSync('saved', '')))
      setTimeout(() => {}, 60_000)
      writeFileSync('begun', Object.keys(process.env).filter((name) => /^npm_/.test(name)).join())`,
  })
  cpSync(join(checkout, 'scripts', 'run.mjs'), join(folder, 'scripts', 'run.mjs'))
  const npm = spawn('npm', ['start'], { cwd: folder, stdio: 'ignore' })
  const begun = join(folder, 'begun')
  await expect
    .poll(() => existsSync(begun) && readFileSync(begun, 'utf8'))
    .toBe('npm_config_global_prefix')
  npm.kill()
  await expect.poll(() => existsSync(join(folder, 'saved'))).toBe(true)
})
