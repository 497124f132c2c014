// Plain JavaScript: the commands of a fresh checkout run it too, before anything is installed.
import { createHash } from 'node:crypto'
import { chmodSync, lstatSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/**
 * A claim is a socket that its owner listens on, so the end of the owner, however sudden, frees it: a
 * process id in a file could be another program's by now. Containers that share the folder see it too.
 *
 * A new owner takes a new number, never the place of a dead one: of several that start at the same
 * moment, one would remove what another had just made.
 *
 * @param {string} base As `socketBase` answers it.
 * @returns {Promise<{ server: import('node:net').Server, release: () => void } | { owner: import('node:net').Socket }>}
 */
export async function claim(base) {
  for (;;) {
    const newest = Math.max(0, ...numbersOf(base))
    if (newest > 0) {
      const address = `${base}${newest}`
      // A socket that refuses may have been made in this very moment, so it gets a second try.
      const owner = (await reach(address)) ?? (await delay(50).then(() => reach(address)))
      if (owner) return { owner }
    }
    const server = await listenAt(`${base}${newest + 1}`)
    if (!server) continue
    for (const number of numbersOf(base))
      if (number <= newest) rmSync(`${base}${number}`, { force: true })
    /** @type {Set<import('node:net').Socket>} */
    const waiting = new Set()
    server.on('connection', (socket) => {
      waiting.add(socket)
      socket.on('error', () => {})
      socket.once('close', () => waiting.delete(socket))
    })
    const release = () => {
      server.close()
      // `close` only refuses newcomers. Those who wait go on once their connection ends.
      for (const socket of waiting) socket.destroy()
    }
    return { server, release }
  }
}

/**
 * Claims the base together with all others that share it, until this process ends.
 * @param {string} base
 */
export async function share(base) {
  for (;;) {
    const server = await listenAt(`${base}${Math.max(0, ...numbersOf(base)) + 1}`)
    if (!server) continue
    server.on('connection', (socket) => socket.destroy())
    process.once('exit', () => server.close())
    return
  }
}

/**
 * Whether any process claims or shares the base.
 * @param {string} base
 */
export async function isClaimed(base) {
  for (const number of numbersOf(base)) {
    const owner = await reach(`${base}${number}`)
    owner?.destroy()
    if (owner) return true
  }
  return false
}

/** @param {string} base */
function numbersOf(base) {
  const name = basename(base)
  return readdirSync(dirname(base))
    .filter((entry) => entry.startsWith(name))
    .map((entry) => Number(entry.slice(name.length)))
    .filter(Number.isSafeInteger)
}

/**
 * Listens on a new socket. Undefined when another process was faster.
 * @param {string} address
 * @returns {Promise<import('node:net').Server | undefined>}
 */
function listenAt(address) {
  return new Promise((resolve, reject) => {
    const server = createServer()
    server.once('error', (/** @type {NodeJS.ErrnoException} */ error) => {
      if (error.code === 'EADDRINUSE') resolve(undefined)
      else reject(error)
    })
    server.listen(address, () => {
      if (process.platform !== 'win32') chmodSync(address, 0o600)
      server.unref()
      resolve(server)
    })
  })
}

/**
 * @param {string} address
 * @returns {Promise<import('node:net').Socket | undefined>}
 */
function reach(address) {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => resolve(socket))
    socket.once('error', () => resolve(undefined))
  })
}

/**
 * The path that a folder's sockets of this name begin with. Their numbers follow it.
 * @param {string} folder An absolute path.
 * @param {string} name
 */
export function socketBase(folder, name) {
  const hashed = `orrelin-os-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${hashed}-${name}`
  const beside = join(folder, name)
  // The system cuts or refuses longer socket paths, and counts them in bytes.
  if (Buffer.byteLength(beside) < 90) return beside
  const ownFolder = join(tmpdir(), hashed)
  mkdirSync(ownFolder, { recursive: true, mode: 0o700 })
  // Any user could have made this folder, and would then be sent the names of the files to open.
  const { uid, mode } = lstatSync(ownFolder)
  if (uid !== process.getuid?.() || (mode & 0o077) !== 0)
    throw new Error(`${ownFolder} belongs to somebody else. Remove it, then start again.`)
  return join(ownFolder, name)
}
