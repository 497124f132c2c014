import { parseJson, record } from '../../shared/values.ts'
import type { ShellParts } from '../workbench/shell-parts.ts'
import type { WorkbenchState } from '../workbench/workbench-state.ts'

const CHROME_KEY = 'orrelin-os.chrome.v1'

type Chrome = Pick<WorkbenchState, 'fileDrawerOpen' | 'chromeSettings'>

/** Restores the file drawer and display switches, and saves their changes. Answers how to end that. */
export function keepChrome({ state, storage }: Pick<ShellParts, 'state' | 'storage'>): () => void {
  state.set(readChrome(storage.read(CHROME_KEY), state.get()))
  let kept = formatChrome(state.get())
  return state.subscribe(() => {
    const chrome = formatChrome(state.get())
    if (chrome === kept) return
    kept = chrome
    storage.write(CHROME_KEY, chrome)
  })
}

function formatChrome({ fileDrawerOpen, chromeSettings }: Chrome): string {
  return JSON.stringify({ fileDrawerOpen, ...chromeSettings })
}

function readChrome(stored: string | null, usual: Chrome): Chrome {
  const chosen = record(parseJson(stored))
  const flag = (name: string, otherwise: boolean) =>
    typeof chosen[name] === 'boolean' ? chosen[name] : otherwise
  const { activityHidden, branchesHidden } = usual.chromeSettings
  return {
    fileDrawerOpen: flag('fileDrawerOpen', usual.fileDrawerOpen),
    chromeSettings: {
      activityHidden: flag('activityHidden', activityHidden),
      branchesHidden: flag('branchesHidden', branchesHidden),
    },
  }
}
