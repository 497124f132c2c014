/**
 * Keeps what `work` answers for this time. Whoever asks then, or while it works, gets the same answer.
 * A failure isn't kept.
 */
export function cacheFor<Value>(
  milliseconds: number,
  work: () => Value | Promise<Value>,
): () => Promise<Value> {
  let kept: Promise<Value> | null = null
  return () => {
    if (kept) return kept
    const answer = Promise.resolve().then(work)
    const forget = () => {
      if (kept === answer) kept = null
    }
    answer.then(() => setTimeout(forget, milliseconds).unref(), forget)
    kept = answer
    return answer
  }
}
