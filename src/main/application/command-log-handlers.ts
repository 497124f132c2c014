import type { CommandLogRow, InvalidRow } from '../../shared/application/command-log.ts'
import type { Handlers } from './handlers.ts'
import { safeReadJsonlTail } from './json-lines.ts'

export function commandLogHandlers(commandLog: string): Handlers<'kelvo:getCommandLog'> {
  return {
    'kelvo:getCommandLog': () =>
      safeReadJsonlTail(commandLog, 80) as (CommandLogRow | InvalidRow)[],
  }
}
