/*
 * Puts the host's two questions, a folder picker and a message box, to the operator in a dialog
 * target and returns the answer. Both go through one helper that waits for the target, ties it to
 * the parent window, passes each page request to a step function and closes the target at the end.
 * Open pickers are also recorded by parent window, so a later request finds the one that is
 * already there; message boxes keep no such record.
 */
import type { Host, HostWindow } from '../api.ts'
import type { Session } from '../devtools.ts'
import type { Size, Target, Targets } from '../targets.ts'
import { type DialogStep, runDialog } from './dialog-window.ts'
import { folderPickerStep } from './folder-picker.ts'
import { cancelIndexOf, messageBoxStep } from './message-box.ts'

interface DialogsDeps {
  browser: Session
  targets: Targets
  isHeadless: boolean
  targetIdOf(window: HostWindow): string | undefined
}

const PICKER_SIZE = { width: 640, height: 560 }
const BOX_SIZE = { width: 480, height: 240 }

export function createDialogs(deps: DialogsDeps): Pick<Host, 'pickFolder' | 'showMessageBox'> {
  /** Folder pickers that are open, by the window that each belongs to. */
  const pickers = new Map<HostWindow | null, { title: string; opened: Promise<Target> }>()

  async function show<Answer>(
    opened: Promise<Target>,
    size: Size,
    parent: HostWindow | null | undefined,
    cancelled: Answer,
    respond: (url: URL) => Promise<DialogStep<Answer>> | DialogStep<Answer>,
  ): Promise<Answer> {
    const target = await opened
    // A dialog goes with its parent: once `target.closed` resolves, `runDialog` answers with the
    // cancelled value.
    const stopWatching = parent?.on('closed', () => deps.targets.close(target))
    try {
      return await runDialog(
        {
          ...target,
          browser: deps.browser,
          isHeadless: deps.isHeadless,
          size,
          parentId: parent ? deps.targetIdOf(parent) : undefined,
        },
        cancelled,
        respond,
      )
    } finally {
      stopWatching?.()
      deps.targets.close(target)
    }
  }

  return {
    async pickFolder(options) {
      const parent = options.parent ?? null
      const earlier = pickers.get(parent)
      if (earlier?.title === options.title) {
        // Asked for again, most likely because the open picker lies behind the window.
        const { session } = await earlier.opened
        if (!deps.isHeadless) await session.send('Page.bringToFront').catch(() => {})
        // The repeated call gets an empty list, the same as a cancelled picker. The folder goes to
        // the first caller.
        return []
      }
      // A folder that is meant for the new question must not answer the earlier one.
      earlier?.opened.then(deps.targets.close, () => {})
      // The promise is recorded, not the opened target, so a second call finds this picker even
      // while its window is still opening.
      const picker = { title: options.title, opened: deps.targets.open('dialog', PICKER_SIZE) }
      pickers.set(parent, picker)
      try {
        return await show(picker.opened, PICKER_SIZE, parent, [], (url) =>
          folderPickerStep(options, url),
        )
      } finally {
        // A replaced picker ends after its successor was recorded. Without the comparison it would
        // delete the successor's entry.
        if (pickers.get(parent) === picker) pickers.delete(parent)
      }
    },
    showMessageBox: (options) =>
      show(
        deps.targets.open('dialog', BOX_SIZE),
        BOX_SIZE,
        options.parent,
        cancelIndexOf(options),
        (url) => messageBoxStep(options, url),
      ),
  }
}
