/**
 * The team has a database, and it doesn't answer. `fallbackReason` is why this machine answered in its
 * place.
 */
export function isOutage(fallbackReason: string | null | undefined): boolean {
  return !!fallbackReason && !fallbackReason.includes('no Postgres URL')
}
