import type { ComponentType } from 'react'
import type { PanelParameters } from './dock.ts'
import type { ShellIconName } from './ShellIcon.tsx'
import type { ViewId } from './view-ids.ts'

/** What every screen is given; it takes what it needs. */
export interface ScreenProps {
  /** Whether keyboard shortcuts go to this panel. */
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
  /** The screen shows nothing but the Core's state: while the Core is away, it says so instead. */
  isOfCore?: true
  load: () => Promise<ComponentType<ScreenProps>>
}
