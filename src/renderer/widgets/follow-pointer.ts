interface Drag {
  move: (event: PointerEvent) => void
  end: () => void
}

/** Follows a drag from the press on an element to the release, wherever the pointer goes. */
export function followPointer(start: PointerEvent, element: HTMLElement, drag: Drag): void {
  const controller = new AbortController()
  const { signal } = controller
  element.setPointerCapture(start.pointerId)
  const end = () => {
    controller.abort()
    drag.end()
  }
  element.addEventListener('pointermove', drag.move, { signal })
  element.addEventListener('pointerup', end, { signal })
  element.addEventListener('pointercancel', end, { signal })
}
