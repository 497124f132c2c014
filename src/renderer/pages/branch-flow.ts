interface BranchFlowReport {
  flow: { name: string; ahead: number; behind: number }[]
  actions: string[]
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** The report comes from a script of the Core's own: only what has the expected form is shown. */
export function readBranchFlow(report: unknown): BranchFlowReport {
  if (!isRecord(report)) return { flow: [], actions: [] }
  const flow = isRecord(report.flow) ? Object.entries(report.flow) : []
  const actions = Array.isArray(report.actions) ? report.actions : []
  return {
    flow: flow.flatMap(([name, position]) =>
      isRecord(position)
        ? { name, ahead: Number(position.ahead) || 0, behind: Number(position.behind) || 0 }
        : [],
    ),
    actions: actions.filter((action) => typeof action === 'string'),
  }
}
