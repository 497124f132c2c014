import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/** Measures the main process's heap. Its resident size shows a leak only a hundred turns later. */
export function createHeapProbe(folder: string) {
  const file = join(folder, 'heap')
  const script = `
    import { renameSync, writeFileSync } from 'node:fs'
    import { setFlagsFromString } from 'node:v8'
    import { runInNewContext } from 'node:vm'
    // The programs that the app starts need none of this.
    delete process.env.NODE_OPTIONS
    setFlagsFromString('--expose-gc')
    const collectGarbage = runInNewContext('gc')
    process.on('SIGUSR2', async () => {
      collectGarbage()
      // Buffers go a moment after what held them.
      await new Promise((resolve) => setTimeout(resolve, 100))
      collectGarbage()
      const { heapUsed, external } = process.memoryUsage()
      writeFileSync('${file}.part', String(heapUsed + external))
      renameSync('${file}.part', '${file}')
    })`
  return {
    environment: { NODE_OPTIONS: `--import data:text/javascript,${encodeURIComponent(script)}` },
    async megabytes(pid: number): Promise<number> {
      rmSync(file, { force: true })
      process.kill(pid, 'SIGUSR2')
      while (!existsSync(file)) await wait(20)
      return Number(readFileSync(file, 'utf8')) / 1e6
    },
  }
}
