import { counted } from '../../../shared/counted.ts'
import type { MonitorFeed } from '../../../shared/operations/types.ts'
import type { HostLoadRecord } from './host-load.ts'

/** How many sessions with `--effort max` a machine bears. */
const HEAVY_CLAUDE_SESSION_CAP = 3
const SWAP_WARN_MB = 4096
const BUSY_LOAD = 0.85
const OVERLOAD = 1.5
const HEARTBEAT_LIVE_MS = 90_000
const HEARTBEAT_LAGGING_MS = 300_000
const CPU_CULPRITS = 3

type HealthTone = 'neutral' | 'good' | 'warn' | 'bad'

interface HealthVerdict {
  level: 'unknown' | 'normal' | 'busy' | 'overloaded'
  headline: string
  line: string
}

interface HealthCulprit {
  key: string
  title: string
  detail: string
  metric: string
  severity: 'info' | 'warn' | 'bad'
}

function formatHealthNumber(number: number): string {
  return number >= 100 ? String(Math.round(number)) : number.toFixed(1)
}

export function formatRssAsGb(kb: number): string {
  return formatMbAsGb(kb / 1024)
}

function formatMbAsGb(mb: number): string {
  return `${(mb / 1024).toFixed(1)} GB`
}

function loadPerCore({ loads, cores }: Pick<HostLoadRecord, 'loads' | 'cores'>): number | null {
  return loads && cores ? loads[0] / cores : null
}

export function summarizeHostLoad(record: Pick<HostLoadRecord, 'loads' | 'cores'>): HealthVerdict {
  const ratio = loadPerCore(record)
  if (ratio === null) {
    return {
      level: 'unknown',
      headline: 'Reading host load…',
      line: 'Waiting for the first live snapshot.',
    }
  }
  const load = formatHealthNumber(record.loads![0])
  const line = `1-min load ${load} across ${record.cores} cores (${ratio.toFixed(2)}× capacity).`
  if (ratio < BUSY_LOAD) return { level: 'normal', headline: 'Running smoothly', line }
  if (ratio < OVERLOAD) return { level: 'busy', headline: 'Busy but keeping up', line }
  return { level: 'overloaded', headline: 'Overloaded. The run queue is backed up', line }
}

/** What slows the machine down, in the order in which it is worth a look. */
export function rankHealthCulprits(record: HostLoadRecord): HealthCulprit[] {
  return [...claudeCulprit(record), ...cpuCulprits(record), ...memoryCulprit(record)]
}

function claudeCulprit({ claudeCount, claudeMaxEffort }: HostLoadRecord): HealthCulprit[] {
  if (!claudeCount) return []
  const isHeavy = (claudeMaxEffort ?? 0) > HEAVY_CLAUDE_SESSION_CAP
  const sessions = counted(claudeCount, 'Claude CLI session')
  return [
    {
      key: 'claude',
      title: claudeMaxEffort ? `${sessions} · ${claudeMaxEffort} max-effort` : sessions,
      detail: isHeavy
        ? 'Above the ~3 heavy-session cap for this Mac. Close idle ones.'
        : 'Within the ~3 heavy-session budget for this Mac.',
      metric: `${claudeCount}×`,
      severity: isHeavy ? 'warn' : 'info',
    },
  ]
}

function cpuCulprits({ cpuHogs }: HostLoadRecord): HealthCulprit[] {
  return cpuHogs
    .filter(({ isClaude, cpu }) => !isClaude && cpu >= 5)
    .slice(0, CPU_CULPRITS)
    .map(({ pid, name, cpu, rssKb }) => ({
      key: `cpu-${pid}`,
      title: name,
      detail: `PID ${pid} · ${formatRssAsGb(rssKb)} resident`,
      metric: `${formatHealthNumber(cpu)}% CPU`,
      severity: cpu >= 100 ? 'bad' : cpu >= 40 ? 'warn' : 'info',
    }))
}

function memoryCulprit({ swapUsedMb, pressure }: HostLoadRecord): HealthCulprit[] {
  const isPressed = pressure !== null && pressure >= 2
  if (!isPressed && (swapUsedMb ?? 0) <= SWAP_WARN_MB) return []
  const swap = swapUsedMb === null ? '? GB' : formatMbAsGb(swapUsedMb)
  return [
    {
      key: 'memory',
      title: 'Memory under pressure',
      detail: `Restarting the heavy apps (or the Mac) would reclaim ~${swap} of swap.`,
      metric: isPressed ? `pressure ${pressure}` : `${swap} swap`,
      severity: isPressed ? 'bad' : 'warn',
    },
  ]
}

interface HealthTile {
  label: string
  value: string
  line: string
  tone: HealthTone
}

export function healthTiles(record: HostLoadRecord): HealthTile[] {
  const { loads, cores, swapUsedMb, swapTotalMb, pressure, claudeCount, claudeMaxEffort } = record
  const ratio = loadPerCore(record)
  return [
    {
      label: 'Load (1 / 5 / 15m)',
      value: loads?.map(formatHealthNumber).join(' · ') ?? '–',
      line: cores ? `${cores} cores` : 'cores unknown',
      tone:
        ratio === null
          ? 'neutral'
          : ratio >= OVERLOAD
            ? 'bad'
            : ratio >= BUSY_LOAD
              ? 'warn'
              : 'good',
    },
    {
      label: 'Swap used',
      value: swapUsedMb === null ? '–' : formatMbAsGb(swapUsedMb),
      line: swapTotalMb === null ? 'total unknown' : `of ${formatMbAsGb(swapTotalMb)}`,
      tone: swapUsedMb === null ? 'neutral' : swapUsedMb > SWAP_WARN_MB ? 'warn' : 'good',
    },
    {
      label: 'Memory pressure',
      ...describeMemoryPressure(pressure),
      line: pressure === null ? 'level unknown' : `level ${pressure}`,
    },
    {
      label: 'Claude sessions',
      value: claudeCount === null ? '–' : `${claudeCount}×`,
      line: claudeCount === null ? 'heavy cap ~3' : `${claudeMaxEffort ?? 0} max-effort · cap ~3`,
      tone:
        claudeMaxEffort === null
          ? 'neutral'
          : claudeMaxEffort > HEAVY_CLAUDE_SESSION_CAP
            ? 'warn'
            : 'good',
    },
  ]
}

function describeMemoryPressure(level: number | null): Pick<HealthTile, 'value' | 'tone'> {
  if (level === null) return { value: '–', tone: 'neutral' }
  if (level <= 1) return { value: 'Normal', tone: 'good' }
  return level === 2 ? { value: 'Warning', tone: 'warn' } : { value: 'Critical', tone: 'bad' }
}

interface Heartbeat {
  label: string
  state: 'fresh' | 'stale' | 'dead'
}

export function describeFeedHeartbeat(feed: MonitorFeed, now: number): Heartbeat {
  const time = feed.heartbeatMs ?? feed.mtimeMs
  if (!feed.present || !time) return { label: 'no heartbeat', state: 'dead' }
  const age = now - time
  if (age <= HEARTBEAT_LIVE_MS) return { label: 'live', state: 'fresh' }
  return age <= HEARTBEAT_LAGGING_MS
    ? { label: 'lagging', state: 'stale' }
    : { label: 'stalled', state: 'dead' }
}
