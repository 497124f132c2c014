import { isRecord, record, records, text, textList } from '../../../shared/values.ts'
import { createStoredRecord } from '../../workbench/stored-record.ts'

const AGENT_STATE_KEY = 'orrelin-os/agent-state-v1'
const ACTIVITY_LIMIT = 50

export interface AgentActivity {
  ts: string
  kind: 'run' | 'configured'
  detail: string
}

/** What this page knows of an agent's setup on this machine. */
export interface AgentState {
  /** Ids of integrations. */
  connected: string[]
  /** Ids of skills that were installed, or marked as planned. */
  installed: string[]
  answers: Record<string, unknown>
  activated: boolean
  /** Newest first. */
  activity: AgentActivity[]
}

/** Setups by agent id. It is a map, as ids come from the Core and may be any text. */
export type AgentStates = ReadonlyMap<string, AgentState>

export const EMPTY_AGENT_STATE: AgentState = {
  connected: [],
  installed: [],
  answers: {},
  activated: false,
  activity: [],
}

/** A damaged record of one agent leaves those of the others as they are. */
export const storedAgentStates = createStoredRecord<AgentStates>(
  AGENT_STATE_KEY,
  (stored) =>
    new Map(
      Object.entries(record(stored)).flatMap(([id, state]) =>
        isRecord(state) ? [[id, restoredState(state)]] : [],
      ),
    ),
  Object.fromEntries,
)

function restoredState(stored: Record<string, unknown>): AgentState {
  const activity = records(stored.activity)
  return {
    ...stored,
    connected: textList(stored.connected),
    installed: textList(stored.installed),
    answers: record(stored.answers),
    activated: stored.activated === true,
    activity: activity.slice(0, ACTIVITY_LIMIT).map(({ ts, kind, detail }) => ({
      ts: text(ts),
      kind: kind === 'run' ? 'run' : 'configured',
      detail: text(detail),
    })),
  }
}

export function withActivity(
  state: AgentState,
  kind: AgentActivity['kind'],
  detail: string,
): AgentState {
  const entry = { ts: new Date().toISOString(), kind, detail }
  return { ...state, activity: [entry, ...state.activity].slice(0, ACTIVITY_LIMIT) }
}
