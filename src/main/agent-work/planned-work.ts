import type { WorkLaunchResult } from '../../shared/agent-work/types.ts'

/** Starts one session at a time for a plan: several windows may show it, each with a "Build" button. */
export function createPlannedWork(isLive: (sessionId: string) => boolean) {
  /** The session that carries out a plan; null while it starts. */
  const sessions = new Map<string, string | null>()

  function isAtWork(planId: string): boolean {
    const sessionId = sessions.get(planId)
    return sessionId === null || (sessionId !== undefined && isLive(sessionId))
  }

  /** Work without a plan is always launched. */
  return async function launchOnce(
    planId: string,
    launch: () => Promise<WorkLaunchResult>,
  ): Promise<WorkLaunchResult> {
    if (!planId) return launch()
    if (isAtWork(planId)) return { ok: false, error: 'already-launched' }
    sessions.set(planId, null)
    const answer = await launch()
    if (answer.ok) sessions.set(planId, answer.sessionId)
    else sessions.delete(planId)
    return answer
  }
}
