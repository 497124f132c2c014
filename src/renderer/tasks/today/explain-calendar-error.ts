/** What to do about an error that holds such words. The first match counts. */
const EXPLANATIONS: readonly (readonly [words: RegExp, explanation: string])[] = [
  [
    /credentials|client/,
    'It takes a Google OAuth client of your own. The command says how to get one.',
  ],
  [
    /invalid_grant|expired|revoked/,
    'Google no longer accepts the saved access. Run the command once more.',
  ],
  [/scope/, 'Access was given without the calendar. Run the command once more and check its box.'],
  [
    /disabled|has not been used/,
    'Enable the Google Calendar API for your OAuth client at console.cloud.google.com.',
  ],
  [/token/, 'No access to the calendar was given on this machine yet.'],
]

export function explainCalendarError(error: string): string {
  const match = EXPLANATIONS.find(([words]) => words.test(error.toLowerCase()))
  return match?.[1] ?? 'Check your connection, then refresh. Your tasks work without it.'
}
