export interface MailProblem {
  text: string
  /** Running the setup command mends the problem. */
  reconnect?: boolean
}

const RECONNECT =
  "Google doesn't accept this connection any more. Run the setup command again to renew it."

const KNOWN: readonly [pattern: RegExp, text: string, reconnect?: true][] = [
  [/^no-creds/, 'Gmail is not connected yet. Run the setup command.', true],
  [/^(?:bad-token|token-expired)|invalid_grant|invalid credentials|:401:/i, RECONNECT, true],
  [
    /^no-client-creds/,
    'credentials.json in your credentials folder names no complete Google client for mail.',
  ],
  [/^bad-user/, 'ORRELIN_GMAIL_USER must be a short name of small letters and digits.'],
  [/^sync-in-flight/, 'Another sync is still running.'],
  [
    /ENOTFOUND|EAI_AGAIN|ENETUNREACH|EHOSTUNREACH|ECONN|ETIMEDOUT|socket hang up|didn't answer|cut its answer off/,
    "Gmail can't be reached. What is stored here can still be read.",
  ],
  [/ENOSPC|EDQUOT/, 'The disk is full. Make room, then sync again.'],
  [/:429:|rate limit|quota/i, 'Gmail asks for a pause. Try again in a few minutes.'],
  [
    /^sync-failed$/,
    'It was ended before it was done. What had arrived is kept; sync again to go on.',
  ],
  [/^action-failed$/, 'It was ended before it was done. The next sync shows what became of it.'],
  [
    /^bad-address-list/,
    'Write addresses alone, such as ann@example.com, with a comma between two of them.',
  ],
  [/^subject-too-long/, 'The subject is too long: 500 characters are the most.'],
  [/^body-too-large/, 'The message is too long: 262,144 characters are the most.'],
]

/** What stands behind an error of the mail scripts, for the operator. */
export function explainMailError(error = ''): MailProblem {
  const [, repository] = /^mail-dir-inside-git-repo:(.*)/.exec(error) ?? []
  if (repository) {
    return {
      text: `Mail is never kept inside a Git repository, and ${repository} is one. Set ORRELIN_MAIL_DIR to a folder outside it, then start the app again.`,
    }
  }
  const [, text, reconnect] = KNOWN.find(([pattern]) => pattern.test(error)) ?? []
  if (text) return { text, ...(reconnect && { reconnect }) }
  return {
    text: error.replace(/^(?:sync-failed|profile-failed:\d*):/, '') || 'No reason was given.',
  }
}
