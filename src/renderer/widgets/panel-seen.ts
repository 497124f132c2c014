import { createContext } from 'react'

/**
 * Whether the panel around a component can be seen. What is hidden stays mounted: `useWorkbench` and
 * `useRequest` go by this and rest. True outside of panels.
 */
export const PanelSeenContext = createContext(true)
