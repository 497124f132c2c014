import {
  Archive,
  Blocks,
  Bot,
  BrainCircuit,
  CalendarCheck,
  FileText,
  Gauge,
  GitBranch,
  HeartPulse,
  Keyboard,
  Landmark,
  LayoutGrid,
  ListFilter,
  Mail,
  MessagesSquare,
  NotebookPen,
  Orbit,
  PanelLeft,
  Repeat,
  Settings,
  ShieldCheck,
  SquareTerminal,
  Users,
} from 'lucide-react'
import type { ComponentType, SVGProps } from 'react'

type Icon = ComponentType<SVGProps<SVGSVGElement>>

function panes(divider: string): Icon {
  return (props) => (
    <svg
      viewBox="0 0 16 16"
      width="16"
      height="16"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.35"
      strokeLinecap="round"
      aria-hidden="true"
      {...props}
    >
      <rect x="1.75" y="2.25" width="12.5" height="11.5" rx="2" />
      <path d={divider} />
    </svg>
  )
}

export const SplitRightIcon = panes('M8 2.5v11')
export const SplitDownIcon = panes('M2 8h12')

const SHELL_ICON_COMPONENTS = {
  agents: Bot,
  automations: Repeat,
  boardroom: Landmark,
  branches: GitBranch,
  chat: MessagesSquare,
  cleanup: Archive,
  constellation: Orbit,
  dashboard: Gauge,
  files: FileText,
  health: HeartPulse,
  integrations: Blocks,
  keybinds: Keyboard,
  mail: Mail,
  menu: PanelLeft,
  mind: BrainCircuit,
  notes: NotebookPen,
  notifications: ListFilter,
  'open-view': LayoutGrid,
  security: ShieldCheck,
  settings: Settings,
  'split-top': SplitRightIcon,
  'split-horizontal': SplitDownIcon,
  'split-vertical': SplitRightIcon,
  tasks: CalendarCheck,
  team: Users,
  terminal: SquareTerminal,
} satisfies Record<string, Icon>

export type ShellIconName = keyof typeof SHELL_ICON_COMPONENTS

export function ShellIcon({ name }: { name: ShellIconName }) {
  const Shape: Icon = SHELL_ICON_COMPONENTS[name]
  return (
    <Shape className="orrelin-icon" width={16} height={16} strokeWidth={1.6} aria-hidden="true" />
  )
}
