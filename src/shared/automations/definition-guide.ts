import { SCHEDULE_FORMATS } from '../schedules/picker.ts'
import { AGENT_IDS } from './types.ts'

const SCHEDULES = SCHEDULE_FORMATS.map(({ example }) => `"${example}"`).join(', ')

/** Tells agents how to write an automation's file, since they don't have the app's form. */
export const DEFINITION_GUIDE = [
  'Each is one JSON object with the texts `id`, `name`, `agent`, `schedule`, `prompt` (what the agent should do) and `purpose` (one line), and `enabled`, true or false.',
  'The `id` is the file’s name without `.json`: a to z, 0 to 9 and hyphens.',
  `\`agent\` is one of ${AGENT_IDS.join(', ')}.`,
  `\`schedule\` is written like one of these: ${SCHEDULES}.`,
].join(' ')
