/** Published forms of live credentials. A file that merely names a token holds none of them. */
const SECRET_KINDS: readonly [label: string, form: RegExp][] = [
  // Not the end of a word, as in "risk-assessment-template". In JSON one may follow "\\n".
  ['OpenAI-style key', /(?<!(?<!\\)[a-z])sk-[A-Za-z0-9_-]{16,}/],
  ['Stripe key', /[prs]k_(?:live|test)_[A-Za-z0-9]{16,}/],
  ['GitHub token', /gh[pousr]_[A-Za-z0-9]{20,}/],
  ['Slack token', /xox[abprs]-[A-Za-z0-9-]{10,}/],
  ['AWS access key', /AKIA[A-Z0-9]{16}/],
  ['private key', /-----BEGIN (?:[A-Z0-9]+ )*PRIVATE KEY(?: BLOCK)?-----/],
  ['JWT', /eyJ[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]{8,}\.[A-Za-z0-9_-]{8,}/],
]

/** The kind of the first secret found, or null. */
export function findSecret(text: string): string | null {
  return SECRET_KINDS.find(([, form]) => form.test(text))?.[0] ?? null
}
