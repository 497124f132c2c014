const SOURCE_LABELS: ReadonlyMap<string, string> = new Map([
  ['core', 'Core'],
  ['app', 'OS'],
  ['local', 'Local'],
  ['suggestion', 'Triage'],
  ['google-import', 'Google'],
])

/** Where a task came from, in a word or two. */
export function taskSourceLabel(source: string | null | undefined): string {
  if (!source) return 'OS'
  return SOURCE_LABELS.get(source) ?? source.replace(/[-_]/g, ' ')
}

/** A task's source for the `data-source` attribute, by which it is styled. */
export function taskSourceSlug(source: string | null | undefined): string {
  const slug = (source || 'app').toLowerCase().replace(/[^a-z0-9]+/g, '-')
  return slug.replace(/^-|-$/g, '') || 'app'
}
