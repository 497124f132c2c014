import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** All that programs need to run, and the browser that the tests are to use. */
const NEEDED =
  /^(PATH|PATHEXT|SYSTEMROOT|COMSPEC|PROGRAMFILES.*|TMPDIR|TEMP|TMP|LD_LIBRARY_PATH|ORRELIN_OS_CHROMIUM)$/i

/**
 * Tests find an empty home and a git without settings, so that none leans on what whoever runs them
 * has set up: a name for commits, a shell's profile, credentials, agents.
 */
export default function leaveHome(): () => void {
  const home = mkdtempSync(join(tmpdir(), 'orrelin-home-'))
  for (const name of Object.keys(process.env)) if (!NEEDED.test(name)) delete process.env[name]
  Object.assign(process.env, {
    HOME: home,
    USERPROFILE: home,
    GIT_CONFIG_NOSYSTEM: '1',
    // Some machines' names are enough for git to make up an address.
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: 'user.useConfigOnly',
    GIT_CONFIG_VALUE_0: 'true',
  })
  return () => rmSync(home, { recursive: true, force: true, maxRetries: 5 })
}
