import type { Host, HostWindow } from '../api.ts'
import type { Session } from '../devtools.ts'
import type { Size, Targets } from '../targets.ts'
import { type DialogStep, runDialog } from './dialog-window.ts'
import { folderPickerStep } from './folder-picker.ts'
import { cancelIndexOf, messageBoxStep } from './message-box.ts'

export interface DialogsDeps {
  browser: Session
  targets: Targets
  isHeadless: boolean
  targetIdOf(window: HostWindow): string | undefined
}

export function createDialogs(deps: DialogsDeps): Pick<Host, 'pickFolder' | 'showMessageBox'> {
  async function show<Answer>(
    size: Size,
    parent: HostWindow | null | undefined,
    cancelled: Answer,
    respond: (url: URL) => Promise<DialogStep<Answer>> | DialogStep<Answer>,
  ): Promise<Answer> {
    const target = await deps.targets.open('dialog', size)
    const watch = parent?.on('closed', () => deps.targets.close(target))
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
      watch?.dispose()
      deps.targets.close(target)
    }
  }

  return {
    pickFolder: (options) =>
      show({ width: 640, height: 560 }, options.parent, [], (url) =>
        folderPickerStep(options, url),
      ),
    showMessageBox: (options) =>
      show({ width: 480, height: 240 }, options.parent, cancelIndexOf(options), (url) =>
        messageBoxStep(options, url),
      ),
  }
}
