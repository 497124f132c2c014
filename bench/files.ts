/*
 * Measures the app's file services on a real git repository in a temporary folder: listing a
 * folder with its git status, finding a file by name, and noticing a burst of changes. The first
 * two are compared with `git status`, the burst with fixed limits. The listing goes first, because
 * the burst leaves 10,000 more files in the repository. The folder is removed at the end, even
 * when a measurement throws.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { execFile } from '../src/main/application/programs/processes.ts'
import { createEntries } from '../src/main/files/file-entries.ts'
import { createGitDecorations } from '../src/main/files/git-decorations.ts'
import { createListing } from '../src/main/files/listing.ts'
import { createNameSearch } from '../src/main/files/search-names.ts'
import { createWatchProcess } from '../src/main/files/watch-process.ts'
import { createWorkspaceWatchers } from '../src/main/files/workspace-watchers.ts'
import { type Figure, median, timed } from './figure.ts'

/**
 * 100 folders of 200 files make the 20,000 that a figure's name spells out, so the name must
 * change with them. The same goes for `BURST`.
 */
const FOLDERS = 100
const FILES_PER_FOLDER = 200
const ROUNDS = 9
const BURST = 10_000

/** Needs the built app, for its threads are loaded from there. */
export async function run(
  watchWorker = resolve('dist/main/files/watch-worker.js'),
): Promise<Figure[]> {
  // The temporary folder can lie behind a symbolic link, as on macOS, while git reports resolved
  // paths.
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-bench-')))
  try {
    createRepository(folder)
    return [...(await measureListing(folder)), ...(await measureBurst(folder, watchWorker))]
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function createRepository(folder: string): void {
  for (let index = 0; index < FOLDERS; index += 1) {
    mkdirSync(join(folder, `folder-${index}`))
    for (let file = 0; file < FILES_PER_FOLDER; file += 1) {
      writeFileSync(join(folder, `folder-${index}`, `file-${file}.txt`), `${index} ${file}\n`)
    }
  }
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder, stdio: 'ignore' })
  git('init')
  git('add', '--all')
  // Names an author for this one command, so that the commit works on a machine where git has none
  // set.
  git('-c', 'user.name=Bench', '-c', 'user.email=bench@example.com', 'commit', '-m', 'Start')
  // Made after the commit, a changed and an untracked file give `folder-1` something to decorate,
  // which `measureListing` checks.
  writeFileSync(join(folder, 'folder-1', 'file-1.txt'), 'changed')
  writeFileSync(join(folder, 'folder-1', 'new.txt'), 'new')
}

/** Nothing is cached from one round to the next. Each also times `git status`, the yardstick. */
async function measureListing(folder: string): Promise<Figure[]> {
  const listings: number[] = []
  const searches: number[] = []
  const statuses: number[] = []
  // The median of nine rounds is the fifth value in order, so a few slow rounds don't move it.
  for (let round = 0; round < ROUNDS; round += 1) {
    statuses.push(await timed(() => execFile('git', ['status'], { cwd: folder })))
    listings.push(
      await timed(async () => {
        const entries = await listingOf(folder).listDirectory(join(folder, 'folder-1'), 1)
        // A listing that skipped git would be fast and wrong, so it must not count.
        if (!entries.some(({ gitStatus }) => gitStatus)) throw new Error('Nothing is decorated')
      }),
    )
    searches.push(
      await timed(async () => {
        // Each folder has a `file-199`, but only `folder-99` has a path with the whole text, hence
        // exactly one result.
        const found = await listingOf(folder).searchWorkspace('99/file-199', '')
        if (found.length !== 1) throw new Error('The file was not found')
      }),
    )
  }
  // The limits multiply the yardstick: if `git status` takes 40 ms, the listing may take 70 and
  // the search 160.
  return [
    {
      name: 'List and decorate a folder of a 20,000-file repository',
      value: median(listings),
      unit: 'ms',
      yardstick: median(statuses),
      // The app first makes a folder without the repository's settings for git, and sets its limits.
      limit: 1.75,
    },
    {
      name: 'Find a file of it by its name',
      value: median(searches),
      unit: 'ms',
      yardstick: median(statuses),
      limit: 4,
    },
  ]
}

/**
 * Builds the services anew for each call, which is what keeps one round from helping the next. The
 * path checks let any path through, and there are no other workspaces.
 */
function listingOf(folder: string) {
  const startup = { CORE_ROOT: folder, WORKSPACE_ROOT: tmpdir(), TESSELLAR_ROOT: '' }
  const entries = createEntries(startup, createGitDecorations(), () => [])
  return createListing({
    startup,
    workspaces: {
      assertAllowedPath: (path) => path,
      assertInsideAllowedRoots: (path) => path,
      findWorkspace: () => null,
      userWorkspaceRoots: () => [],
    },
    entries,
    nodeMappedPaths: async () => [],
    searchNames: createNameSearch(entries),
  })
}

/** Another process changes the files, as agents do. */
async function measureBurst(folder: string, watchWorker: string): Promise<Figure[]> {
  let notices = 0
  const watchers = createWorkspaceWatchers({
    placesChanged() {},
    followCommits() {},
    app: { all: () => [], anyWindowVisible: () => true, sendToAllWindows: () => void notices++ },
    folders: () => [{ id: 'w', name: 'w', path: folder }],
    noteChange() {},
    watch: createWatchProcess(watchWorker),
  })
  // A subscriber that stays alive and drops what it is sent. The notices are counted in
  // `sendToAllWindows` instead.
  watchers.subscribe({
    id: 1,
    isDestroyed: false,
    send() {},
    onDestroyed: () => () => {},
  })
  await wait(1000)
  // Notices of the start of watching don't count.
  notices = 0
  // Watches the event loop of this very process, where the watchers' main side runs. It reports
  // nanoseconds, so 15,000,000 becomes 15 ms.
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const script = `for (let i = 0; i < ${BURST}; i++) require('fs').writeFileSync('folder-2/burst-' + i, '')`
  // Writing 10,000 files from here would itself block the loop whose delay is measured. The
  // script's paths are relative, so it depends on `cwd`.
  await execFile(process.execPath, ['-e', script], { cwd: folder })
  // Leaves time for late notices, whose handling still belongs to the measured delay.
  await wait(1000)
  delay.disable()
  watchers.closeWorkspaceFileWatchers()
  // No notices at all would meet the limit of 20, although the watching had failed.
  if (notices === 0) throw new Error('No change was noticed')
  return [
    {
      name: 'Notices for a burst of 10,000 file changes',
      value: notices,
      unit: 'pushes',
      limit: 20,
    },
    {
      name: 'Longest wait of the main process during that burst',
      value: delay.max / 1e6,
      unit: 'ms',
      limit: 20,
    },
  ]
}
