import { kelvoOS } from '../../bridge.ts'
import {
  countClaudeProcesses,
  type HostLoadRecord,
  parseCpuHogs,
  parseLoadAverages,
  parseMemoryHogs,
  parseSwapUsage,
  readNumber,
} from './host-load.ts'

let underWay: Promise<HostLoadRecord> | null = null

/** Measures the machine's load. Calls at the same time share one measurement, which adds to the load. */
export function takeHostSnapshot(): Promise<HostLoadRecord> {
  underWay ??= look().finally(() => {
    underWay = null
  })
  return underWay
}

async function look(): Promise<HostLoadRecord> {
  const [uptime, swap, pressure, cpu, memory, claude] = await Promise.all([
    kelvoOS.runCommand('healthUptime'),
    kelvoOS.runCommand('healthSwap'),
    kelvoOS.runCommand('healthPressure'),
    kelvoOS.runCommand('healthCpuHogs'),
    kelvoOS.runCommand('healthMemHogs'),
    kelvoOS.runCommand('healthClaudeSessions'),
  ])
  return {
    loads: parseLoadAverages(uptime.preview),
    cores: navigator.hardwareConcurrency || null,
    ...parseSwapUsage(swap.preview),
    pressure: readNumber(pressure.preview),
    cpuHogs: parseCpuHogs(cpu.preview),
    memHogs: parseMemoryHogs(memory.preview),
    ...countClaudeProcesses(claude.preview),
    fetchedAt: Date.now(),
    error: uptime.ok ? null : 'snapshot command failed',
  }
}
