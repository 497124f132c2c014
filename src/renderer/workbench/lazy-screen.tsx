import { type ComponentType, lazy, type ReactNode, Suspense, useEffect, useReducer } from 'react'

const boundaries = new Set<() => void>()

/** A screen whose code is loaded when it is first drawn. It belongs in a `ScreenBoundary`. */
export function lazyScreen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  return lazy(async () => {
    const screen = await load()
    // Later, when React has taken note of the loaded screen.
    setTimeout(() => {
      for (const redraw of [...boundaries]) redraw()
    })
    return { default: screen }
  })
}

/**
 * Shows what is inside as soon as its code has come. By itself, React keeps anything that had to wait
 * out of sight for 300 ms, lest the page flicker.
 */
export function ScreenBoundary(props: { fallback?: ReactNode; children: ReactNode }) {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    boundaries.add(redraw)
    return () => void boundaries.delete(redraw)
  }, [])
  return <Suspense fallback={props.fallback ?? null}>{props.children}</Suspense>
}
