import type { SessionMeta } from '../../../shared/terminals/types.ts'
import { errorMessage } from '../../../shared/values.ts'
import { storedReviewed, teamMarks } from '../screen/team-marks.ts'
import type { TeamParts } from '../screen/team-parts.ts'

interface Reviewed {
  baseline: string
  files: readonly string[]
}

/** A transcript is new until it was opened, unless it is older than the first visit of this page. */
export function isSessionUnreviewed({ file, started }: SessionMeta, reviewed: Reviewed): boolean {
  return Date.parse(started) > Date.parse(reviewed.baseline) && !reviewed.files.includes(file)
}

export function createTranscripts({ state, bridge, announce }: TeamParts) {
  return async function openSessionTranscript(meta: SessionMeta): Promise<void> {
    const { file, title } = meta
    state.set({ openingTranscript: file, transcriptError: null })
    const answer = await bridge
      .readSession(file)
      .catch((error) => ({ ok: false as const, error: errorMessage(error) }))
    // Another transcript was opened meanwhile.
    if (state.get().openingTranscript !== file) return
    state.set({ openingTranscript: null })
    if (!answer.ok) {
      state.set({ transcriptError: answer.error || 'Transcript unavailable' })
      return
    }
    state.set({ transcript: { meta, content: answer.content } })
    if (!isSessionUnreviewed(meta, storedReviewed.get())) return
    teamMarks.markReviewed([file])
    announce(`Marked reviewed: ${title}`)
  }
}
