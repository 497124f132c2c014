import type { ConnectorReport } from '../../shared/runner/types.ts'
import type { App } from '../application/app.ts'
import { cacheFor } from '../application/cache-for.ts'
import { newRunId } from '../application/command-log.ts'
import type { RunnerProgram } from './runner-program.ts'

const TIMEOUT_MS = 30_000
const OUTPUT_BYTES = 512 * 1024

/**
 * Which connectors have a key. Pages ask again and again, so only a runner that begins to work is
 * worth a row in the log, and whoever asks while it runs shares its answer.
 */
export function createConnectorCheck(
  { startup, appendCommandLog }: Pick<App, 'startup' | 'appendCommandLog'>,
  runner: RunnerProgram,
): () => Promise<ConnectorReport> {
  let isWorking = false
  return cacheFor(0, async () => {
    const wasWorking = isWorking
    isWorking = false
    const { output, error } = await runner.run({
      args: ['--connectors'],
      totalMs: TIMEOUT_MS,
      outputBytes: OUTPUT_BYTES,
      failure: 'connectors check failed',
    })
    if (error !== null) throw new Error(error)
    isWorking = true
    if (!wasWorking) {
      appendCommandLog({
        event: 'runner.connectors',
        runId: newRunId(),
        label: 'Runner connectors',
        cwd: startup.CORE_ROOT,
        command: 'orrelin-runner --connectors',
        exitStatus: 0,
      })
    }
    return parseConnectors(output)
  })
}

/** Goes by the words that the runner promises; the marks around them are for people. */
export function parseConnectors(output: string): ConnectorReport {
  const report: ConnectorReport = { connectors: [], writeLane: { armed: false } }
  for (const line of output.split(/\r?\n/)) {
    const key = /(?<![\w-])key:(present|absent)(?![\w-])/.exec(line)?.[1]
    const lane = /write lane:\s*(\w+)/i.exec(line)?.[1]
    if (key) {
      const id = line.replace(/^[^A-Za-z0-9]+/, '').split(/\s/)[0]
      if (!id) continue
      report.connectors.push({
        id,
        label: /phi_plane:\S*\s(.*)$/.exec(line)?.[1]?.trim() ?? id,
        keyPresent: key === 'present',
        phiPlane: line.includes('phi_plane:true'),
      })
    } else if (lane) {
      report.writeLane.armed = lane.toLowerCase() === 'armed'
    }
  }
  return report
}
