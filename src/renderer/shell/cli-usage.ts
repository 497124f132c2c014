import type { CliUsageReport } from '../../shared/grid/types.ts'
import {
  TERMINAL_EXEC_PRESETS,
  type TerminalExecPreset,
} from '../../shared/terminals/agent-presets.ts'

interface UsageChip {
  preset: TerminalExecPreset
  text: string
  title: string
}

function formatTokenCount(count: number): string {
  if (count >= 1_000_000) return `${(count / 1_000_000).toFixed(1)}M`
  if (count >= 1000) return `${Math.round(count / 1000)}k`
  return String(count)
}

/** Names a rolling window; empty when its length is unknown. */
function formatUsageWindow(minutes: number | null | undefined): string {
  if (!minutes) return ''
  if (minutes >= 10_000) return 'wk'
  if (minutes >= 240 && minutes <= 360) return '5h'
  return `${Math.round(minutes / 60)}h`
}

export function usageChips(report: Pick<CliUsageReport, 'claude' | 'codex'> | null): UsageChip[] {
  const chips: Record<TerminalExecPreset, UsageChip> = {
    claude: claudeChip(report?.claude),
    codex: codexChip(report?.codex),
    antigravity: unmeteredChip('antigravity'),
    kimi: unmeteredChip('kimi'),
  }
  return Object.values(chips)
}

function unmeteredChip(preset: TerminalExecPreset): UsageChip {
  const { label } = TERMINAL_EXEC_PRESETS[preset]
  return { preset, text: '—', title: `${label}: no local usage surface yet` }
}

function claudeChip(claude: CliUsageReport['claude'] | undefined): UsageChip {
  if (!claude) return { preset: 'claude', text: '—', title: 'Claude: no activity in the last 5h' }
  const count = formatTokenCount(claude.tokens5h)
  return {
    preset: 'claude',
    text: `${count} 5h`,
    title: `Claude: ~${count} tokens in the rolling 5h window (local transcript meter; the CLI does not store plan %)`,
  }
}

function codexChip(codex: CliUsageReport['codex'] | undefined): UsageChip {
  if (!codex) return { preset: 'codex', text: '—', title: 'Codex: no recent session data' }
  const windows = codex.windows.map(({ pct, windowMinutes }) =>
    `${pct}% ${formatUsageWindow(windowMinutes)}`.trim(),
  )
  const plan = codex.plan ? ` (${codex.plan})` : ''
  return {
    preset: 'codex',
    text: windows.join(' · ') || '—',
    title: `Codex${plan}: plan usage from the CLI's own rate-limit meter`,
  }
}
