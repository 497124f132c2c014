import type { PostureReport } from './model/report.ts'
import { useCopied } from './parts/PathChip.tsx'
import type { Messages } from './use-messages.ts'

/** Copies what the page shows, to be pasted elsewhere. `build` answers null without a posture. */
export function useReport(
  { announce, showToast }: Pick<Messages, 'announce' | 'showToast'>,
  build: () => PostureReport | null,
) {
  const { isCopied, copy } = useCopied()
  return {
    isCopied,
    async copy(): Promise<void> {
      const report = build()
      if (!report) return
      const { measured, asserted, 'not-monitored': unmonitored } = report.counts
      if (await copy(report.markdown)) {
        announce(
          `Posture report copied — ${measured} measured, ${asserted} asserted, ${unmonitored} not monitored`,
        )
      } else showToast('Copy failed — clipboard unavailable', 'bad')
    },
  }
}
