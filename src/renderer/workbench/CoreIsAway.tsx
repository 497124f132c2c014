import { EmptyState } from '../widgets/EmptyState.tsx'
import { Page } from '../widgets/Page.tsx'

/** Shown in place of what a screen last knew of the Core, which would pass for its present state. */
export function CoreIsAway() {
  return (
    <Page>
      <NoNewsOfCore />
    </Page>
  )
}

export function NoNewsOfCore() {
  return (
    <EmptyState title="No news of your Core">
      This fills again once Orrelin OS works on it.
    </EmptyState>
  )
}
