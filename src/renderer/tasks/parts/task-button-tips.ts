export function terminalTip(project: string | null): string {
  return project ? `Open a terminal in ${project}` : 'Open a terminal for this task'
}

export function chatTip(agent: string): string {
  return `Chat with ${agent} — opens their room with this task as the brief`
}
