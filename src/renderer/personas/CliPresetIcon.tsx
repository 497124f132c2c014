import type { TerminalExecPreset } from '../../shared/terminals/agent-presets.ts'
import { AGENT_CLI_LOGO_PATHS } from './cli-logos.ts'

export type CliPreset = TerminalExecPreset | 'shell' | 'task'

const PATHS: Readonly<Record<CliPreset, string>> = {
  ...AGENT_CLI_LOGO_PATHS,
  antigravity: 'M12 4 3 20h4l5-9 5 9h4z',
  shell: 'M4 6.6 5.8 4.8 13 12l-7.2 7.2L4 17.4 9.4 12zM13 16.8h7.5v2.4H13z',
  task: 'M7 4.5v15L19.5 12z',
}

interface CliPresetIconProps {
  preset: CliPreset
  /** The icon's name for screen readers. Without one, it only decorates. */
  label?: string
}

export function CliPresetIcon({ preset, label }: CliPresetIconProps) {
  return (
    <svg
      viewBox="0 0 24 24"
      width="12"
      height="12"
      fill="currentColor"
      role={label ? 'img' : undefined}
      aria-label={label}
      aria-hidden={!label}
    >
      <path d={PATHS[preset]} />
    </svg>
  )
}
