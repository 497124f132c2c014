import type { ViewEntry } from '../shell/view-registry.ts'

/** Ids count too: "grid" finds the view called Constellation. */
export function filterViews<View extends ViewEntry>(views: readonly View[], query: string): View[] {
  const wanted = query.trim().toLowerCase()
  return views.filter(({ id, label }) => `${label} ${id}`.toLowerCase().includes(wanted))
}
