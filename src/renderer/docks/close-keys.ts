/**
 * Lets Delete and Backspace press the close button of the focused tab, which asks the operator first.
 * The docking library itself would close the tab without asking.
 */
export function closeTabsByButton(dock: Window | HTMLElement): () => void {
  const onKeyDown = (event: Event) => {
    const { key, target } = event as KeyboardEvent
    if (key !== 'Delete' && key !== 'Backspace') return
    const tab = target as HTMLElement
    // Screens within the dock have tabs of their own.
    if (!tab.matches('.dv-tab')) return
    event.preventDefault()
    event.stopPropagation()
    tab.querySelector<HTMLElement>('[data-close-tab]')?.click()
  }
  dock.addEventListener('keydown', onKeyDown, { capture: true })
  return () => dock.removeEventListener('keydown', onKeyDown, { capture: true })
}
