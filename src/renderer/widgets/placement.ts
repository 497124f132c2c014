/**
 * A docked panel can be moved into another window without being unmounted. Nothing tells a page's
 * script about that but the life of a custom element.
 */
class PanelPlace extends HTMLElement {
  connectedCallback(): void {
    this.dispatchEvent(new Event('placed'))
  }
}

const TAG = 'panel-place'

/** Calls back at once, and whenever the host is moved or resized. Answers how to stop that. */
export function watchPlacement(
  host: HTMLElement,
  onPlaced: () => void,
  onResized: () => void,
): () => void {
  if (!customElements.get(TAG)) customElements.define(TAG, PanelPlace)
  const place = document.createElement(TAG)
  let observer: ResizeObserver | undefined
  place.hidden = true
  place.addEventListener('placed', () => {
    const view = host.ownerDocument.defaultView
    if (!view) return
    // An observer only hears of elements in its own window.
    observer?.disconnect()
    observer = new view.ResizeObserver(onResized)
    observer.observe(host)
    onPlaced()
  })
  host.append(place)
  return () => {
    observer?.disconnect()
    place.remove()
  }
}
