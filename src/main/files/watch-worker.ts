import { type FolderWatch, watchFolder } from './watch-folder.ts'
import type { WatchReport, WatchRequest } from './watch-process.ts'

const watches = new Map<number, FolderWatch>()
// A failed message means that the app is gone, which `disconnect` tells.
const report = (message: WatchReport) =>
  process.connected && process.send?.(message, undefined, undefined, () => {})

process.on('message', ({ id, root }: WatchRequest) => {
  watches.get(id)?.stop()
  watches.delete(id)
  if (root === null) return
  const watch = watchFolder(
    root,
    (changes) => report({ id, changes }),
    () => report({ id, changes: null }),
  )
  watches.set(id, watch)
})

// The app is gone. Killed, since the watcher's threads could crash an orderly end.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))
