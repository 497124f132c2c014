import { TERMINAL_EXEC_PRESETS } from '../../shared/terminals/agent-presets.ts'
import { kelvoOS } from '../bridge.ts'
import { CliPresetIcon } from '../personas/CliPresetIcon.tsx'
import { useRequest } from '../workbench/use-request.ts'
import styles from './CliUsageMeters.module.css'
import { usageChips } from './cli-usage.ts'

const POLL_MS = 90_000

/** How much of their plans the coding agents have used. */
export function CliUsageMeters() {
  const { value: report } = useRequest('cli-usage', kelvoOS.cliUsage, { every: POLL_MS })
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms.
    <div role="group" aria-label="CLI plan usage" className={styles.meters}>
      {usageChips(report ?? null).map((chip) => (
        <span key={chip.preset} title={chip.title} className={styles.chip}>
          <CliPresetIcon preset={chip.preset} label={TERMINAL_EXEC_PRESETS[chip.preset].label} />
          {chip.text}
        </span>
      ))}
    </div>
  )
}
