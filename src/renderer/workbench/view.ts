import type { ComponentType } from 'react'
import type { PanelParameters } from './dock.ts'
import type { ShellIconName } from './ShellIcon.tsx'
import type { ViewId } from './view-ids.ts'

/** What every screen is given; it takes what it needs. */
export interface ScreenProps {
  /** Keys act on this panel. */
  active: boolean
  /** The panel can be seen. */
  visible: boolean
  panelId: string
  parameters: PanelParameters
}

export interface View {
  id: ViewId
  label: string
  icon: ShellIconName
  /** Only the views of the top bar have one. */
  description?: string
  /** All that it shows is the Core's: while that is away, it says so instead. */
  isOfCore?: true
  load: () => Promise<ComponentType<ScreenProps>>
}
