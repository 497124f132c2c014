export interface HostProcess {
  pid: number
  /** Percent of one processor. */
  cpu: number
  rssKb: number
  name: string
  isClaude: boolean
}

/** What one look at the machine found. Null is what could not be told. */
export interface HostLoadRecord {
  /** Averages of 1, 5 and 15 minutes. */
  loads: [number, number, number] | null
  cores: number | null
  swapUsedMb: number | null
  swapTotalMb: number | null
  /** 1 is normal, 2 a warning, more is critical. */
  pressure: number | null
  cpuHogs: HostProcess[]
  memHogs: HostProcess[]
  claudeCount: number | null
  claudeMaxEffort: number | null
  fetchedAt: number | null
  error: string | null
}

export const EMPTY_HOST_LOAD: Readonly<HostLoadRecord> = {
  loads: null,
  cores: null,
  swapUsedMb: null,
  swapTotalMb: null,
  pressure: null,
  cpuHogs: [],
  memHogs: [],
  claudeCount: null,
  claudeMaxEffort: null,
  fetchedAt: null,
  error: null,
}

export function parseLoadAverages(text: string): HostLoadRecord['loads'] {
  const found = /load averages?:\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)/i.exec(text)
  const [one = Number.NaN, five = Number.NaN, fifteen = Number.NaN] =
    found?.slice(1).map(Number) ?? []
  return Number.isFinite(one + five + fifteen) ? [one, five, fifteen] : null
}

export function parseSwapUsage(text: string): Pick<HostLoadRecord, 'swapUsedMb' | 'swapTotalMb'> {
  const read = (name: string) =>
    readNumber(new RegExp(`${name}\\s*=\\s*([\\d.]+)M`, 'i').exec(text)?.[1])
  return { swapUsedMb: read('used'), swapTotalMb: read('total') }
}

export function readNumber(text = ''): number | null {
  const number = Number(text.trim() || Number.NaN)
  return Number.isFinite(number) ? number : null
}

/** Columns below a header: process id, percent of a processor, resident kilobytes, command. */
export function parseCpuHogs(text: string): HostProcess[] {
  const rows = text.split('\n').slice(1)
  return parseProcesses(rows, ([pid, cpu, rssKb]) => ({ pid, cpu, rssKb }))
}

/** Columns: process id, resident kilobytes, percent of a processor, command. */
export function parseMemoryHogs(text: string): HostProcess[] {
  return parseProcesses(text.split('\n'), ([pid, rssKb, cpu]) => ({ pid, cpu, rssKb }))
}

type Columns = [first: number, second: number, third: number]

function parseProcesses(
  lines: readonly string[],
  read: (columns: Columns) => Pick<HostProcess, 'pid' | 'cpu' | 'rssKb'>,
): HostProcess[] {
  return lines.flatMap((line) => {
    const found = /^\s*(\d+)\s+(\d+(?:\.\d+)?)\s+(\d+(?:\.\d+)?)\s+(\S.*)$/.exec(line)
    if (!found) return []
    const name = processBaseName(found[4]!)
    return [
      { ...read(found.slice(1, 4).map(Number) as Columns), name, isClaude: name === 'claude' },
    ]
  })
}

function processBaseName(command: string): string {
  return command.trim().split('/').at(-1) || '(unknown)'
}

/** Each line is a session. A text without such lines is the error of a program that is missing. */
export function countClaudeProcesses(
  text: string,
): Pick<HostLoadRecord, 'claudeCount' | 'claudeMaxEffort'> {
  const sessions = text.split('\n').filter((line) => /^\s*\d+\s/.test(line))
  if (sessions.length === 0 && text.trim()) return { claudeCount: null, claudeMaxEffort: null }
  const heavy = sessions.filter((line) => /--effort(?:\s+|=)max\b/.test(line))
  return { claudeCount: sessions.length, claudeMaxEffort: heavy.length }
}
