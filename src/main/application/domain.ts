import type { Page } from '../../host/api.ts'

/** What every domain gives the app: its answers, and how its work ends. */
export interface Domain<Handlers extends object = object> {
  readonly handlers: Handlers
  /**
   * The page closed, crashed or reloaded. May be called again for the same page. The programs that the
   * page owns are ended elsewhere.
   */
  pageGone?(page: Page): void
  /** A window was shown, hidden or closed. */
  visibilityChanged?(): void
  /** The app stays running without windows, as on macOS. */
  lastWindowClosed?(): void
  /** The app ends. Synchronous, and harmless when called again. */
  stop?(): void
}

type AllOf<Union> = (Union extends unknown ? (each: Union) => void : never) extends (
  all: infer All,
) => void
  ? All
  : never

/** Every channel of these domains in one table. */
export function joinHandlers<Domains extends readonly Domain[]>(
  domains: Domains,
): AllOf<Domains[number]['handlers']> {
  return Object.assign({}, ...domains.map(({ handlers }) => handlers))
}
