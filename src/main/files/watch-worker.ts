import { type FolderWatch, watchFolder } from './watch-folder.ts'
import type { WatchReport, WatchRequest } from './watch-process.ts'

const watches = new Map<number, FolderWatch>()
// A failed message means that the app is gone, which is heard of by itself.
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

// The app is gone. An orderly end would meet the watcher's own threads at work.
process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'))
