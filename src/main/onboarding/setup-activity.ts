import { basename, relative, resolve } from 'node:path'
import type { SetupActivityItem } from '../../shared/onboarding/setup.ts'
import { record, records, text } from '../../shared/values.ts'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { isInside } from '../workspaces/path-boundary.ts'

const DETAIL_LENGTH = 400
const PATTERN_LENGTH = 40
const COMMAND_LENGTH = 48
const FAILURES = ['error_max_turns', 'error_during_execution']

/** What an event of the agent tells the operator; null for one that only the agent needs. */
export function setupEventToActivity(event: unknown, root: string): SetupActivityItem | null {
  const { type, subtype, message, result, is_error: isError } = record(event)
  if (type === 'assistant') {
    const { content } = record(message)
    const toolUse = records(content).find((block) => block.type === 'tool_use')
    return toolUse ? setupToolUseToActivity(toolUse, root) : null
  }
  if (type !== 'result') return null
  const detail = text(result).trim().slice(0, DETAIL_LENGTH)
  const hasFailed = isError === true || FAILURES.includes(text(subtype))
  return {
    ...(hasFailed
      ? { icon: 'error' as const, text: 'Setup hit a problem' }
      : { icon: 'done' as const, text: 'Setup complete' }),
    ...(detail && { detail }),
  }
}

function setupToolUseToActivity(toolUse: Record<string, unknown>, root: string): SetupActivityItem {
  const name = text(toolUse.name)
  const input = record(toolUse.input)
  const file = text(input.file_path)
  switch (name) {
    case 'Read':
      return { icon: 'read', text: `Reading ${visibleSigns(basename(file)) || 'a file'}` }
    case 'Write':
      return { icon: 'write', text: `Writing ${pathInside(root, file)}` }
    case 'Edit':
    case 'MultiEdit':
      return { icon: 'edit', text: `Updating ${pathInside(root, file)}` }
    case 'Bash':
      return { icon: 'run', text: setupBashSummary(text(input.command)) }
    case 'Glob':
      return { icon: 'search', text: 'Looking through your files' }
    case 'Grep': {
      const pattern = text(input.pattern).slice(0, PATTERN_LENGTH)
      return { icon: 'search', text: `Searching ${pattern ? `for "${pattern}"` : 'your files'}` }
    }
    case 'TodoWrite':
      return { icon: 'plan', text: 'Planning the steps' }
    case 'Task':
      return { icon: 'run', text: 'Delegating a sub-task' }
    default:
      return { icon: 'run', text: name || 'Working…' }
  }
}

function pathInside(root: string, file: string): string {
  if (!file) return 'a file'
  const path = resolve(root, file)
  return visibleSigns(isInside(path, root) ? relative(root, path) || basename(root) : file)
}

function setupBashSummary(command: string): string {
  const line = command.trim()
  if (!line || /^(?:ls|tree|find|cat|head|tail|pwd|echo|wc|stat|file)\b/.test(line)) {
    return 'Exploring your folder'
  }
  if (/^git\b/.test(line)) return 'Checking the repo'
  const isCut = line.length > COMMAND_LENGTH
  return `Running: ${line.slice(0, COMMAND_LENGTH)}${isCut ? '…' : ''}`
}
