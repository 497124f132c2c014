import { SECRET_SHAPES } from '../storage/secret-shapes.ts'

const SECRET_NAMES = [
  /SECRET|PASSWORD|PASSWD|TOKEN|CREDENTIAL|BEARER/i,
  /(?:API|ACCESS|PRIVATE)[_-]?KEY|CONNECTION[_-]?STRING/i,
  /_(?:KEY|URL|URI|DSN)$/i,
  /^(?:KEY_|POSTGRES|DATABASE)/i,
]

/**
 * Variables that describe the agent session from which this app was started. A coding agent that finds
 * them takes itself for a child of that session and stops keeping its own transcript.
 */
const AGENT_SESSION_MARKERS = /^(?:CLAUDECODE|CLAUDE_PID|CLAUDE_EFFORT|AI_AGENT|CLAUDE_CODE_.*)$/

const SECRET_VALUES = SECRET_SHAPES.filter((shape) => !shape.publishable && !shape.vague).map(
  (shape) => shape.pattern,
)

/** The environment less what is, or is named like, a secret, and less the marks of an agent session. */
export function scrubEnvSecrets<Value>(env: Record<string, Value>): Record<string, Value> {
  return Object.fromEntries(
    Object.entries(env).filter(
      ([name, value]) =>
        !SECRET_NAMES.some((pattern) => pattern.test(name)) &&
        !AGENT_SESSION_MARKERS.test(name) &&
        !(typeof value === 'string' && SECRET_VALUES.some((pattern) => pattern.test(value))),
    ),
  )
}
