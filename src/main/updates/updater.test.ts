import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { UpdateStatus } from '../../shared/updates/types.ts'
import { createStateFiles } from '../application/lifetime/state-files.ts'
import { createManualClock } from '../application/test-clock.ts'
import { temporaryFolder } from '../application/test-folder.ts'
import type { UpdateClient, UpdateClientEvents } from './update-client.ts'
import { chooseFeed } from './update-start.ts'
import { TRANSLOCATION_MSG } from './update-state.ts'
import { createUpdater, type UpdaterOptions } from './updater.ts'
import { createUpdaterLogger } from './updater-log.ts'

function fakeClient() {
  const listeners: { [E in keyof UpdateClientEvents]?: (...args: UpdateClientEvents[E]) => void } =
    {}
  const client = {
    configure: vi.fn(),
    logTo: vi.fn(),
    on: (event, listener) => void Object.assign(listeners, { [event]: listener }),
    check: vi.fn(async () => {}),
    download: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  } satisfies UpdateClient
  const emit = <E extends keyof UpdateClientEvents>(event: E, ...args: UpdateClientEvents[E]) =>
    listeners[event]?.(...args)
  return { client, emit }
}

function setUp(options: Partial<UpdaterOptions> = {}) {
  const { client, emit } = fakeClient()
  const clock = createManualClock()
  const folder = temporaryFolder()
  const published: UpdateStatus[] = []
  const notices: string[] = []
  const exitNow = vi.fn()
  const updater = createUpdater({
    client,
    feed: { url: null },
    isPackaged: true,
    isStaging: false,
    silent: false,
    currentVersion: '2.0.9',
    appPaths: ['/Applications/app'],
    pendingFolder: join(folder, 'pending'),
    state: createStateFiles(folder),
    logger: createUpdaterLogger(join(folder, 'logs', 'updater.log')),
    publish: (status) => published.push(status),
    showNotice: ({ body }) => notices.push(body),
    exitNow,
    platform: 'darwin',
    clock,
    ...options,
  })
  const log = () => readFileSync(join(folder, 'logs', 'updater.log'), 'utf8')
  return { updater, client, emit, clock, published, notices, exitNow, folder, log }
}

test.each<[string, Partial<UpdaterOptions>, RegExp]>([
  ['no client', { client: null }, /no update client/],
  ['Linux', { platform: 'linux' }, /packaged macOS and Windows/],
  ['unpackaged', { isPackaged: false }, /packaged macOS and Windows/],
  ['no feed', { feed: null }, /No update feed configured/],
])(
  '%s: says why it can not update, and asks nothing of the client',
  async (_name, options, error) => {
    const { updater, client, clock } = setUp(options)
    updater.start()
    expect(updater.status().error).toMatch(error)
    await clock.advance(60_000)
    expect(await updater.checkForUpdates()).toEqual(updater.status())
    expect(client.check).not.toHaveBeenCalled()
  },
)

test('only an unpackaged app takes a feed from the environment, and only a safe one', () => {
  const resources = temporaryFolder({ 'app-update.yml': '' })
  expect(chooseFeed(false, resources, ' HTTPS://feed ')).toEqual({ url: 'HTTPS://feed' })
  expect(chooseFeed(false, resources, 'http://feed')).toEqual({ url: null })
  expect(chooseFeed(true, resources, 'https://feed')).toEqual({ url: null })
  expect(chooseFeed(true, join(resources, 'none'), 'https://feed')).toBeNull()
})

test('a staged release is offered while the feed still offers that very version', () => {
  const { updater, emit, notices } = setUp()
  updater.start()
  emit('available', { version: '2.1.0' })
  emit('downloaded', {})
  emit('available', { version: '2.1.0' })
  expect(updater.status()).toMatchObject({ downloaded: true, version: '2.1.0' })
  emit('available', { version: '2.2.0' })
  expect(updater.status()).toMatchObject({ downloaded: false, version: '2.2.0' })
  emit('downloaded', { version: '2.2.0' })
  emit('notAvailable')
  expect(updater.status()).toMatchObject({ downloaded: false, version: null, error: null })
  // Once per kind and version.
  expect(notices).toEqual([
    'Version 2.1.0 is downloading in the background.',
    'Open Settings > App Updates, then click Restart to install.',
    'Version 2.2.0 is downloading in the background.',
    'Open Settings > App Updates, then click Restart to install.',
  ])
})

test('checks run 45 s after a start or a change of settings, then every 6 hours', async () => {
  const { updater, client, clock } = setUp()
  updater.start()
  await clock.advance(44_999)
  updater.setUpdateSettings({ notify: false })
  await clock.advance(44_999)
  expect(client.check).toHaveBeenCalledTimes(0)
  await clock.advance(1)
  expect(client.check).toHaveBeenCalledTimes(1)
  await clock.advance(6 * 3600_000)
  expect(client.check).toHaveBeenCalledTimes(2)
  expect(updater.setUpdateSettings({ autoCheck: false }).policy).toBe('manual')
  await clock.advance(24 * 3600_000)
  expect(client.check).toHaveBeenCalledTimes(2)
})

test('a failed request ends in the status, not in a failed call', async () => {
  const { updater, client, emit } = setUp()
  updater.start()
  client.check.mockRejectedValueOnce(new Error('offline'))
  expect(await updater.checkForUpdates()).toMatchObject({ checking: false, error: 'offline' })
  emit('available', { version: '3.0.0' })
  client.download.mockRejectedValueOnce('disk full')
  expect(await updater.downloadUpdate()).toMatchObject({ downloading: false, error: 'disk full' })
})

test('an install that hangs ends the app after 15 s; one that fails leaves it running', async () => {
  const { updater, client, emit, clock, exitNow, log } = setUp()
  updater.start()
  emit('downloaded', { version: '3.0.0' })
  client.quitAndInstall.mockImplementationOnce(() => {
    throw new Error('not signed')
  })
  expect(updater.installUpdate()).toMatchObject({ installing: false, error: 'not signed' })
  await clock.advance(20_000)
  expect(exitNow).not.toHaveBeenCalled()

  // The client closes every window, which must not install a second time.
  client.quitAndInstall.mockImplementationOnce(() => updater.installStagedUpdate())
  updater.setUpdateSettings({ installOnQuit: true })
  updater.installUpdate()
  expect(client.quitAndInstall).toHaveBeenCalledTimes(2)
  await clock.advance(15_000)
  expect(exitNow).toHaveBeenCalledTimes(1)
  expect(log()).toMatch(/ERROR .*\(installUpdate\).*exiting now/)
})

test('a check that fails beside a hanging install does not save the app from its end', async () => {
  const { updater, client, emit, clock, exitNow } = setUp()
  updater.start()
  emit('downloaded', { version: '3.0.0' })
  updater.installUpdate()
  client.check.mockImplementationOnce(async () => {
    emit('error', new Error('offline'))
    throw new Error('offline')
  })
  expect(await updater.checkForUpdates()).toMatchObject({ installing: true, error: 'offline' })
  await clock.advance(15_000)
  expect(exitNow).toHaveBeenCalledTimes(1)
  emit('error', new Error('not signed'))
  expect(updater.status().installing).toBe(false)
})

test('a translocated app never installs and always says why', () => {
  const { updater, client, emit } = setUp({ appPaths: ['/private/AppTranslocation/X/app'] })
  updater.start()
  emit('downloaded', { version: '3.0.0' })
  expect(updater.installUpdate().error).toBe(TRANSLOCATION_MSG)
  emit('notAvailable')
  expect(updater.status().error).toBe(TRANSLOCATION_MSG)
  expect(client.quitAndInstall).not.toHaveBeenCalled()
})

test.each([
  ['app-2.0.10-mac.zip', true],
  ['app-2.0.9-mac.zip', false],
  ['app-1.9.99-mac.zip', false],
])('a leftover %s is reported: %s', async (name, reported) => {
  const { updater, folder, log } = setUp()
  mkdirSync(join(folder, 'pending', name), { recursive: true })
  updater.start()
  expect(updater.status().error?.includes(name) ?? false).toBe(reported)
  if (reported) expect(log()).toContain(`without installing: ${name} (running 2.0.9)`)
  expect((await updater.checkForUpdates()).error).toBeNull()
})
