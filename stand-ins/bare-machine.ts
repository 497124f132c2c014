import { chmodSync, mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { removeFolder } from './remove-folder.ts'

/** Environment variables that tests keep: what programs need to run, and the browser to use. */
const NEEDED =
  /^(PATH|PATHEXT|SYSTEMROOT|COMSPEC|PROGRAMFILES.*|LD_LIBRARY_PATH|ORRELIN_OS_CHROMIUM)$/i

/**
 * Tests find an empty home and a git without settings, so that none leans on what whoever runs them
 * has set up: a name for commits, a shell's profile, credentials, agents. What they leave in the
 * folder for temporary files ends with them.
 */
export default function leaveHome(): () => Promise<void> {
  // The name is short, since a socket's path may hold only about a hundred letters.
  const temporary = mkdtempSync(join(tmpdir(), 'orrelin-'))
  // When root runs the tests, they do some work as another user, who must get in here.
  chmodSync(temporary, 0o755)
  const home = join(temporary, 'home')
  mkdirSync(home)
  for (const name of Object.keys(process.env)) if (!NEEDED.test(name)) delete process.env[name]
  Object.assign(process.env, {
    HOME: home,
    USERPROFILE: home,
    TMPDIR: temporary,
    TEMP: temporary,
    TMP: temporary,
    GIT_CONFIG_NOSYSTEM: '1',
    // Without this, git makes up an author's address on machines whose names are enough for one.
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: 'user.useConfigOnly',
    GIT_CONFIG_VALUE_0: 'true',
    // With io_uring, Node lets root do nothing as another user.
    UV_USE_IO_URING: '0',
  })
  // Some machines let nobody else read new files.
  process.umask(0o022)
  return () => removeFolder(temporary)
}
