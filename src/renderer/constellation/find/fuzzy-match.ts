import { searchForm } from '../../../shared/search-form.ts'

/**
 * How well a text answers a query, whatever the case: the whole text, its beginning, a word's
 * beginning, anywhere, and last the letters in order. Minus infinity when it doesn't.
 */
export function fuzzyMatchScore(query: string, text: string): number {
  const [wanted, searched] = [searchForm(query), searchForm(text)]
  if (!wanted) return 0
  if (searched === wanted) return 1000
  const place = searched.indexOf(wanted)
  if (place === 0) return 600 - Math.min(searched.length, 200)
  if (place > 0) {
    const beginsWord = /[\s/_.:-]/.test(searched[place - 1]!)
    return (beginsWord ? 360 : 240) - Math.min(place, 200)
  }
  return lettersInOrder(wanted, searched)
}

function lettersInOrder(wanted: string, searched: string): number {
  const first = searched.indexOf(wanted[0]!)
  let taken = 0
  let gaps = 0
  for (let place = first; place >= 0 && place < searched.length && taken < wanted.length; place++) {
    if (searched[place] === wanted[taken]) taken += 1
    else gaps += 1
  }
  return taken === wanted.length ? 120 - gaps - Math.min(first, 60) : Number.NEGATIVE_INFINITY
}

interface Ranked {
  /** The text in which the query is searched. */
  haystack: string
  /** Added to the score; small, so that it only settles what is nearly equal. */
  weight: number
}

/** The best answers first, equal ones as they came. */
export function rankMatches<Item extends Ranked>(
  query: string,
  items: readonly Item[],
  limit: number,
): Item[] {
  return items
    .map((item) => ({ item, score: fuzzyMatchScore(query, item.haystack) + item.weight }))
    .filter(({ score }) => Number.isFinite(score))
    .sort((a, b) => b.score - a.score)
    .slice(0, limit)
    .map(({ item }) => item)
}
