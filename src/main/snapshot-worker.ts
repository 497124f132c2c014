import { parentPort, workerData } from 'node:worker_threads'
import { errorMessage } from '../shared/values.ts'
import { computeEnginePayload } from './operations/engine-payload.ts'
import type { WorkerReply, WorkerRequest, WorkerStart } from './operations/engine-worker.ts'

const { engineDir, coreRoot } = workerData as WorkerStart
let previous: Promise<unknown> = Promise.resolve()

parentPort?.on('message', (request: WorkerRequest) => {
  if (request?.kind !== 'collect') return
  previous = previous.then(async () => parentPort?.postMessage(await answer(request.id)))
})

async function answer(id: number): Promise<WorkerReply> {
  try {
    return { id, ok: true, payload: await computeEnginePayload(engineDir, coreRoot) }
  } catch (error) {
    return { id, ok: false, error: errorMessage(error) }
  }
}
