import {
  AppWindow,
  FolderSearch,
  Link2,
  type LucideIcon,
  Pin,
  SquareArrowOutUpRight,
  SquareTerminal,
  X,
} from 'lucide-react'

const TREE_ACTION_ICONS = {
  close: X,
  external: SquareArrowOutUpRight,
  pin: Pin,
  references: Link2,
  reveal: FolderSearch,
  tab: AppWindow,
  terminal: SquareTerminal,
} satisfies Record<string, LucideIcon>

export type TreeAction = keyof typeof TREE_ACTION_ICONS

export function TreeActionIcon({ action }: { action: TreeAction }) {
  const Icon = TREE_ACTION_ICONS[action]
  return <Icon size={13} className="vs-tree-action-svg" aria-hidden="true" />
}
