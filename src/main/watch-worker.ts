import { parentPort } from 'node:worker_threads'
import { type FolderWatch, watchFolder } from './files/watch-folder.ts'
import type { WatchReport, WatchRequest } from './files/watch-thread.ts'

const watches = new Map<number, FolderWatch>()
const report = (message: WatchReport) => parentPort?.postMessage(message)

parentPort?.on('message', ({ id, root }: WatchRequest) => {
  watches.get(id)?.close()
  watches.delete(id)
  if (root === null) return
  const watch = watchFolder(
    root,
    (changes) => report({ id, changes }),
    () => report({ id, changes: null }),
  )
  watches.set(id, watch)
})
