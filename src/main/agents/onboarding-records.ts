import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type {
  AgentOnboardingRecord,
  AgentOnboardingSaved,
} from '../../shared/agents/core-agents.ts'
import { boundedText, record } from '../../shared/values.ts'
import { safeStat, writeFileAtomically } from '../application/storage/files.ts'
import { readRegularFileSync } from '../application/storage/regular-files.ts'
import type { ChangeCore } from '../files/core-commits.ts'
import type { LogAction } from '../files/log-action.ts'
import { isInsideReal } from '../workspaces/path-boundary.ts'
import { agentFolder, cleanAgentId } from './core-agents.ts'

/** In characters of JSON. */
const MAX_RECORD = 200_000

interface RecordSources {
  coreRoot: string
  changeCore: ChangeCore
  logAction: LogAction
}

/** What each agent of the Core should have, committed beside its settings for the Core's runtime. */
export function createOnboardingRecords({ coreRoot, changeCore, logAction }: RecordSources) {
  function locate(agentId: unknown) {
    const id = cleanAgentId(agentId)
    if (!id) throw new Error('Invalid agent id')
    return { id, path: join(agentFolder(coreRoot, id), 'onboarding.json') }
  }

  return {
    read(agentId: unknown): AgentOnboardingRecord | null {
      const { path } = locate(agentId)
      return existsSync(path) ? JSON.parse(readRegularFileSync(path).toString('utf8')) : null
    },

    async save(agentId: unknown, state: unknown): Promise<AgentOnboardingSaved> {
      const { id, path } = locate(agentId)
      const isThere = safeStat(agentFolder(coreRoot, id))?.isDirectory()
      if (!isThere || !isInsideReal(path, coreRoot)) {
        throw new Error(`Agent folder not found: agents/${id}`)
      }
      const result = await changeCore(async (commit) => {
        const former = existsSync(path) ? readRegularFileSync(path) : null
        const written = JSON.stringify(onboardingRecord(id, record(state)), null, 2)
        const content = boundedText(written, MAX_RECORD, 'The record')
        writeFileAtomically(path, `${content}\n`)
        const committed = await commit([path], `orrelin-os: onboarding for ${id}`)
        if (!committed.ok && committed.reason === 'secret') {
          // The secret would stay readable on disk, and in the way of the next commit.
          if (former) writeFileAtomically(path, former)
          else rmSync(path)
        }
        return committed
      })
      const sha = result.ok && result.committed ? result.sha : null
      logAction({
        event: result.ok ? 'agent.onboarding_saved' : 'agent.onboarding_failed',
        label: 'Save agent onboarding',
        command: `onboarding ${id}${sha ? ` → ${sha}` : ''}`,
        exitStatus: result.ok ? 0 : 1,
      })
      if (!result.ok) return result
      const { committed, branch } = result
      return { ok: true, sha, committed, branch, file: `agents/${id}/onboarding.json` }
    },
  }
}

function onboardingRecord(
  agent: string,
  { connected, installed, answers, activated }: Record<string, unknown>,
): AgentOnboardingRecord {
  return {
    agent,
    connected: Array.isArray(connected) ? connected : [],
    installed: Array.isArray(installed) ? installed : [],
    answers: record(answers),
    activated: Boolean(activated),
    updatedAt: new Date().toISOString(),
    source: 'orrelin-os',
  }
}
