import { TERMINAL_EXEC_PRESETS } from '../../shared/terminals/agent-presets.ts'

const PRESETS = { ...TERMINAL_EXEC_PRESETS, shell: { label: 'Terminal' } }

export type GridPreset = keyof typeof PRESETS

/** The programs that the agent grid starts, each with its digit key. Only 1 to 6 are such keys. */
export const GRID_PRESETS = Object.entries(PRESETS).map(([id, { label }], index) => ({
  id: id as GridPreset,
  label,
  digit: index + 1,
}))
