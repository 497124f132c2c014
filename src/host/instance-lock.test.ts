import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { claim, isClaimed, socketBase } from './claims.mjs'
import { lockFolder } from './instance-lock.ts'

test('of many starts at the same moment one gets the folder and hears of all others', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'))
  try {
    // What a killed app leaves behind.
    writeFileSync(join(folder, 'instance-3'), '')
    const heard: string[] = []
    const start = (name: string) =>
      lockFolder({
        folder,
        appName: 'Test',
        build: 1,
        startArguments: [name],
        onStartedAgain: (startArguments) => heard.push(...startArguments) > 0,
      })
    const names = Array.from({ length: 12 }, (_, index) => `start ${index}`)
    const locks = await Promise.all(names.map(start))
    const winners = names.filter((_, index) => typeof locks[index] === 'function')
    expect(winners).toHaveLength(1)
    expect([...heard, ...winners].sort()).toEqual([...names].sort())

    for (const release of locks) if (typeof release === 'function') release()
    const next = await start('next')
    expect(next).toBeTypeOf('function')
    if (typeof next === 'function') next()
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})

test('an older app and a newer start hear of each other', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'))
  const heard: [string | undefined, boolean][] = []
  const start = (name: string, build: number) =>
    lockFolder({
      folder,
      appName: 'Test',
      build,
      startArguments: [name],
      onStartedAgain: ([given], isNewer) => heard.push([given, isNewer]) > 0,
    })
  const release = await start('running', 5)
  try {
    expect([await start('older', 4), await start('same', 5), await start('newer', 6)]).toEqual([
      'current',
      'current',
      'older',
    ])
    expect(heard).toEqual([
      ['older', false],
      ['same', false],
      ['newer', true],
    ])
  } finally {
    if (typeof release === 'function') release()
    rmSync(folder, { recursive: true, force: true })
  }
})

test('whoever waits for a claim goes on when it is given back, though its owner lives on', async () => {
  // Its letters are few enough for a socket's path, its bytes too many.
  const folder = mkdtempSync(join(tmpdir(), 'Щ'.repeat(40)))
  const base = socketBase(folder, 'preparing-')
  try {
    const first = await claim(base)
    const second = await claim(base)
    if (!('release' in first && 'owner' in second)) throw new Error('Both or none have it')
    const ended = once(second.owner.resume(), 'close')
    first.release()
    await ended
    expect(await isClaimed(base)).toBe(false)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
})
