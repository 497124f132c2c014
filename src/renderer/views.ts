import { GRID_PRESETS } from './workbench/grid-presets.ts'
import type { View } from './workbench/view.ts'
import { isListed, type ViewId } from './workbench/view-ids.ts'

/**
 * Every screen of the page, a row each: tabs, launcher, top bar and router go by it. The launcher
 * lists them in this order.
 */
export const VIEWS: readonly View[] = [
  {
    id: 'constellation',
    label: 'Workspace',
    icon: 'constellation',
    description: 'The classic workspace: folder workbench, files, and the agent graph.',
    load: async () =>
      (await import('./constellation/ConstellationWorkspaceView.tsx')).ConstellationWorkspaceView,
  },
  {
    id: 'tasks',
    label: 'Tasks & Calendar',
    icon: 'tasks',
    description: "Tasks, calendar, notifications, and your team's flow.",
    load: async () => (await import('./tasks/TasksCalendarPage.tsx')).TasksCalendarPage,
  },
  {
    id: 'agents',
    label: 'Agents',
    icon: 'agents',
    description: 'The Orrelin agent roster and skills.',
    load: async () => (await import('./agents/AgentsView.tsx')).AgentsView,
  },
  {
    id: 'boardroom',
    label: 'Boardroom',
    icon: 'boardroom',
    description: 'Chat with your agents, your team, and the shared feed.',
    load: async () => (await import('./conversations/ChatHub.tsx')).BoardroomView,
  },
  {
    id: 'automations',
    label: 'Automations',
    icon: 'automations',
    description: 'Recurring jobs and scheduled work.',
    load: async () => (await import('./automations/AutomationsView.tsx')).AutomationsView,
  },
  {
    id: 'mail',
    label: 'Mail',
    icon: 'mail',
    description: 'Your inbox, triaged at speed.',
    load: async () => (await import('./mail/MailHub.tsx')).MailHub,
  },
  {
    id: 'security',
    label: 'Security',
    icon: 'security',
    description: 'Security posture, permissions, and update integrity.',
    load: async () => (await import('./security/SecurityPage.tsx')).SecurityView,
  },
  {
    id: 'settings',
    label: 'Settings',
    icon: 'settings',
    description: 'Workspace chrome, updates, and defaults.',
    load: async () => (await import('./settings/SettingsPage.tsx')).SettingsPage,
  },
  {
    id: 'dashboard',
    label: 'Dashboard',
    icon: 'dashboard',
    isOfCore: true,
    load: async () => (await import('./operations/DashboardPage.tsx')).DashboardPage,
  },
  {
    id: 'terminal',
    label: 'Terminal',
    icon: 'terminal',
    load: async () => (await import('./docks/TerminalScreen.tsx')).TerminalScreen,
  },
  {
    id: 'integrations',
    label: 'Integrations',
    icon: 'integrations',
    load: async () => (await import('./agents/integrations/IntegrationsPage.tsx')).IntegrationsPage,
  },
  {
    id: 'branches',
    label: 'Branches',
    icon: 'branches',
    isOfCore: true,
    load: async () => (await import('./operations/BranchFlowPage.tsx')).BranchFlowPage,
  },
  {
    id: 'files',
    label: 'Files',
    icon: 'files',
    isOfCore: true,
    load: async () => (await import('./files/FilesReportsPage.tsx')).FilesReportsPage,
  },
  {
    id: 'cleanup',
    label: 'Cleanup',
    icon: 'cleanup',
    isOfCore: true,
    load: async () => (await import('./files/CleanupPlannerPage.tsx')).CleanupPlannerPage,
  },
  {
    id: 'health',
    label: 'System Health',
    icon: 'health',
    load: async () => (await import('./operations/health/SystemHealthPage.tsx')).SystemHealthPage,
  },
  {
    id: 'runs',
    label: 'Automation Runs',
    icon: 'automations',
    isOfCore: true,
    load: async () => (await import('./runner/AutomationRunsPage.tsx')).AutomationRunsPage,
  },
  {
    id: 'mind',
    label: 'Orrelin Mind',
    icon: 'mind',
    load: async () => (await import('./agents/mind/MindPage.tsx')).MindPage,
  },
  {
    id: 'skills',
    label: 'Skills',
    icon: 'agents',
    isOfCore: true,
    load: async () => (await import('./agents/skills/SkillGovernancePage.tsx')).SkillGovernancePage,
  },
  {
    id: 'grid',
    label: 'Constellation',
    icon: 'constellation',
    load: async () => (await import('./grid/AgentGrid.tsx')).AgentGrid,
  },
  {
    id: 'team',
    label: 'Team',
    icon: 'team',
    load: async () => (await import('./team/TeamPage.tsx')).TeamPage,
  },
  {
    id: 'chat',
    label: 'Chats',
    icon: 'chat',
    load: async () => (await import('./conversations/ChatHub.tsx')).ChatHub,
  },
  {
    id: 'notifications',
    label: 'Notifications',
    icon: 'notifications',
    load: async () => (await import('./notifications/NotificationsInbox.tsx')).NotificationsPage,
  },
]

/** Undefined for an unknown view, which a layout may name that another release saved. */
export function findView(id: string): View | undefined {
  return VIEWS.find((view) => view.id === id)
}

/** What the launcher offers. */
export const ALL_VIEWS = VIEWS.filter(({ id }) => isListed(id))

export const PRIMARY_VIEWS = VIEWS.filter(({ description }) => description)

export const PRIMARY_NAV_VIEWS = PRIMARY_VIEWS.filter(({ id }) => id !== 'settings')

/** Digit keys stop at six: ⌘7 opens nothing, so no hint promises it. */
export const PRIMARY_VIEW_SHORTCUTS: Partial<Record<ViewId, string>> = Object.fromEntries(
  PRIMARY_NAV_VIEWS.slice(0, 6).map(({ id }, index) => [id, `⌘${index + 1}`]),
)

/** The digits that start agents while the agent grid is in front open no view there. */
export const VIEW_SHORTCUTS_OVER_GRID: typeof PRIMARY_VIEW_SHORTCUTS = Object.fromEntries(
  Object.entries(PRIMARY_VIEW_SHORTCUTS).slice(GRID_PRESETS.length),
)
