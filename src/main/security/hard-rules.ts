/** The bullets below the canon's heading "Hard rules", without their Markdown marks. */
export function readHardRules(canon: string): string[] {
  const heading = /##[ \t]+Hard rules[^\n]*(?:\n|$)/i.exec(canon)
  if (!heading) return []
  const rest = canon.slice(heading.index + heading[0].length)
  const end = rest.search(/^##[ \t]/m)
  return rest
    .slice(0, end < 0 ? undefined : end)
    .split(/\r?\n/)
    .flatMap((line) => /^\s*-\s(.*)$/.exec(line)?.[1] ?? [])
    .map((rule) => rule.replace(/\*\*|`/g, '').trim())
    .filter(Boolean)
}
