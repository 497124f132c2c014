import { join } from 'node:path'
import type { App } from './application/app.ts'
import { createWorkerClient, startWorkerProcess } from './application/programs/worker-client.ts'
import type { EngineTasks } from './snapshot-worker.ts'

const TIMEOUT_MS = 20_000

/** Asks the engine in its process: reading a Core takes long, and terminals must not wait for it. */
export function createEngineClient(
  {
    MAIN_FOLDER,
    ENGINE_DIR,
    CORE_ROOT,
  }: Pick<App['startup'], 'MAIN_FOLDER' | 'ENGINE_DIR' | 'CORE_ROOT'>,
  registerOwnedChild: App['registerOwnedChild'],
  timeoutMs = TIMEOUT_MS,
) {
  return createWorkerClient<EngineTasks>(
    () =>
      startWorkerProcess(
        join(MAIN_FOLDER, 'snapshot-worker.js'),
        [ENGINE_DIR, CORE_ROOT],
        registerOwnedChild,
      ),
    { timeoutMs },
  )
}
