import { join } from 'node:path'
import type { StartUp } from './application/startup.ts'
import { createWorkerClient, startWorkerProcess } from './application/worker-client.ts'
import type { EngineTasks } from './snapshot-worker.ts'

const TIMEOUT_MS = 20_000

/** Asks the engine in its process: reading a Core takes long, and terminals must not wait for it. */
export function createEngineClient({
  MAIN_FOLDER,
  ENGINE_DIR,
  CORE_ROOT,
}: Pick<StartUp, 'MAIN_FOLDER' | 'ENGINE_DIR' | 'CORE_ROOT'>) {
  return createWorkerClient<EngineTasks>(
    () => startWorkerProcess(join(MAIN_FOLDER, 'snapshot-worker.js'), [ENGINE_DIR, CORE_ROOT]),
    { timeoutMs: TIMEOUT_MS },
  )
}
