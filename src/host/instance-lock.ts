import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'

/**
 * One app per user-data folder. The lock is a socket that its owner listens on, so the end of the
 * owner, however sudden, frees it: a number in a file could belong to another program by now.
 */
export async function lockFolder(folder: string, appName: string): Promise<() => void> {
  const address = lockAddress(path.resolve(folder))
  if (await isAnswered(address))
    throw new Error(`${appName} is already running with the user-data folder ${folder}`)
  if (process.platform !== 'win32') rmSync(address, { force: true })
  const server = createServer((socket) => socket.destroy())
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject)
    server.listen(address, resolve)
  })
  server.unref()
  return () => server.close()
}

function lockAddress(folder: string): string {
  const name = `orrelin-os-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const beside = path.join(folder, 'instance.sock')
  // Longer socket paths are refused by the system.
  return beside.length < 100 ? beside : path.join(tmpdir(), `${name}.sock`)
}

function isAnswered(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => {
      socket.destroy()
      resolve(true)
    })
    socket.once('error', () => resolve(false))
  })
}
