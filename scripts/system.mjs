import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { run } from './run.mjs'

export function onPath(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.some((name) => folders.some((folder) => existsSync(join(folder, name))))
}

/** Only where no password would be asked for. Answers whether it could. */
export async function installSystemPackages(packages, purpose) {
  const asRoot = process.getuid?.() === 0
  const passwordless =
    asRoot ||
    (onPath('sudo') && spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0)
  if (!onPath('apt-get') || !passwordless) return false
  console.log(`Installing ${packages.join(', ')} (${purpose}) …`)
  const aptGet = (...args) => {
    const [command, ...rest] = asRoot ? ['apt-get', ...args] : ['sudo', '-n', 'apt-get', ...args]
    return run(command, rest, { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
  }
  await aptGet('update', '-qq')
  await aptGet('install', '-y', '-qq', '--no-install-recommends', ...packages)
  return true
}
