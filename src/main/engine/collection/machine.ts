import { hostname, userInfo } from 'node:os'
import type { MachineSummary } from '../../../shared/operations/model.ts'
import type { EngineFrame } from '../core/frame.ts'

export function machineInfo({ coreRoot, workspaceRoot, site }: EngineFrame): MachineSummary {
  const prefix = site.workspaceRemotePrefix
  const isRemote = prefix !== '' && workspaceRoot.startsWith(prefix)
  return {
    hostname: hostname(),
    user: accountName(),
    role: isRemote ? 'remote-runtime' : 'workstation',
    workspaceRoot,
    coreRoot,
    runtimeModel: isRemote
      ? 'Runs local LaunchAgents/crons and receives git pushes.'
      : 'Edits source locally; pushes to git for the Mac mini runtime to pull.',
  }
}

/** Accounts in containers may have no name. */
function accountName(): string {
  try {
    return userInfo().username
  } catch {
    return process.env.USER ?? ''
  }
}
