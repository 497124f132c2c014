import { post } from '../frame.ts'
import { openablePath } from './openable-path.ts'

/** Rows of the info panel whose text may name a file. Those for folders and files are buttons. */
const TEXT_ROWS = '.ip:not(button), .iv'

/** Makes whatever the info panel says of files clickable. */
export function startTagging(): void {
  const info = document.getElementById('info')
  if (!info) return
  tagOpenables(info)
  new MutationObserver(() => tagOpenables(info)).observe(info, { childList: true, subtree: true })
  document.addEventListener('click', openTagged)
  document.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') openTagged(event)
  })
}

function tagOpenables(info: HTMLElement): void {
  for (const row of info.querySelectorAll<HTMLElement>(TEXT_ROWS)) {
    const path = openablePath(row.textContent)
    if (!path) continue
    row.classList.add('kelvo-openable')
    row.dataset.kelvoPath = path
    row.role = 'button'
    row.tabIndex = 0
    row.title = `Open ${path} in Orrelin OS`
  }
}

function openTagged(event: Event): void {
  const row =
    event.target instanceof Element
      ? event.target.closest<HTMLElement>('.kelvo-openable, .kelvo-file-open')
      : null
  const path = row && (row.dataset.kelvoPath || openablePath(row.textContent))
  if (!path) return
  event.preventDefault()
  event.stopPropagation()
  post({ type: 'openFile', path })
}
