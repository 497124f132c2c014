import { scrollBehavior } from '../../widgets/motion.ts'

/** Scrolls to a section, and focuses the first element in it that matches the selector. */
export function reveal(section: HTMLElement | null, selector: string): void {
  section?.scrollIntoView({ block: 'start', behavior: scrollBehavior() })
  section?.querySelector<HTMLElement>(selector)?.focus({ preventScroll: true })
}
