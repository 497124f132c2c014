import type { DropItemResult, FileEntry } from '../../shared/files/types.ts'
import { inPlainWords } from '../../shared/plain-words.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { lastPathSegments, parentFolderPath } from '../widgets/paths.ts'
import type { Say } from '../workbench/toaster.ts'
import { collectDroppedPaths } from './dropped-paths.ts'

/** Marks a drag that began on a row of this app: the browser offers no real file for those. */
const ENTRY_PATH_TYPE = 'application/x-orrelin-path'

/** The path last dragged from here. Only that counts, since other programs can name the type too. */
let carriedPath = ''

export function startEntryDrag(entry: FileEntry, drag: DataTransfer): void {
  carriedPath = entry.path
  drag.effectAllowed = 'copyMove'
  drag.setData(ENTRY_PATH_TYPE, entry.path)
  drag.setData('text/plain', entry.path)
}

export function holdsFiles(drag: DataTransfer): boolean {
  return drag.types.includes('Files') || drag.types.includes(ENTRY_PATH_TYPE)
}

/**
 * Brings what was dropped on an entry into its folder; answers what went wrong, or null. Call it
 * straight from the drop event, which empties its data afterwards.
 */
export async function dropInto(
  entry: Pick<FileEntry, 'path' | 'type'>,
  drop: DataTransfer,
  say: Say,
): Promise<string | null> {
  const carried = drop.getData(ENTRY_PATH_TYPE)
  const destination = entry.type === 'directory' ? entry.path : parentFolderPath(entry.path)
  try {
    const dropped = carried && carried === carriedPath ? [carried] : await collectDroppedPaths(drop)
    const sources = dropped.filter((path) => path !== entry.path)
    if (sources.length === 0) return null
    const answer = await kelvoOS.dropPaths(sources, destination)
    if (!answer.ok) return answer.error
    tellOfDrop(answer.results, destination, say)
    return failureOf(answer.results)
  } catch (error) {
    return errorMessage(error)
  }
}

const UNDO_MS = 10_000

function tellOfDrop(results: readonly DropItemResult[], destination: string, say: Say): void {
  const placed = results.filter(({ target }) => target)
  const [first] = placed
  const stopped = results.find(({ reason }) => reason === 'stopped')
  if (stopped) {
    say(`Stopped copying ${lastPathSegments(stopped.src)}`, 'ok', {
      detail: 'Nothing of it was left behind.',
    })
  }
  if (!first) return
  const moved = placed.filter(({ status }) => status === 'moved')
  const what = placed.length === 1 ? lastPathSegments(first.target!) : `${placed.length} items`
  say(
    `${moved.length > 0 ? 'Moved' : 'Copied'} ${what} to ${lastPathSegments(destination)}`,
    'ok',
    {
      lastsMs: UNDO_MS,
      ...(moved.length > 0 && { action: { label: 'Undo', run: () => void moveBack(moved, say) } }),
      detail: whereReplacedIs(placed),
    },
  )
}

/** Says where replaced items are, since undoing the move doesn't bring them back. */
function whereReplacedIs(placed: readonly DropItemResult[]): string | undefined {
  const kept = placed.flatMap(({ keptAs }) => keptAs ?? [])
  if (kept.length > 0) {
    return `There is no trash here. What was replaced is now ${new Intl.ListFormat('en').format(kept)}.`
  }
  return placed.some(({ keptAs }) => keptAs === null)
    ? 'What was replaced is in the trash.'
    : undefined
}

async function moveBack(moved: readonly DropItemResult[], say: Say): Promise<void> {
  for (const { from, target } of moved) {
    const answer = await kelvoOS
      .dropPaths([target!], parentFolderPath(from!))
      .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
    const failure = answer.ok ? failureOf(answer.results) : answer.error
    if (failure) return say('It could not be moved back', 'bad', { detail: failure })
  }
}

function failureOf(results: readonly DropItemResult[]): string | null {
  const failed = results.find(({ status }) => status === 'error')
  const reason = failed?.reason ?? ''
  return failed
    ? `${lastPathSegments(failed.src)}: ${DROP_REASONS[reason] ?? inPlainWords('it', reason)}`
    : null
}

const DROP_REASONS: Record<string, string> = {
  'source-missing': 'it is no longer there.',
  'into-itself': 'a folder can’t go into itself.',
  'inside-replaced':
    'it lies in the folder that it would replace. Give one of the two another name first.',
}
