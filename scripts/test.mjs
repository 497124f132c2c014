// npm test: installs and builds what is missing, then runs every test, those in the real app included.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { prepareApp } from './prepare.mjs'
import { root } from './run.mjs'

await prepareApp()

const results = mkdtempSync(join(tmpdir(), 'orrelin-tests-'))
const counts = { passed: 0, failed: 0, skipped: 0 }
/** What this machine lacks for tests that were left out. */
const lacking = new Set()
let ok = true
for (const config of ['vite.config.ts', 'vitest.e2e.config.ts']) {
  const outputFile = join(results, `${config}.json`)
  const { status } = spawnSync(
    process.execPath,
    [
      join(root, 'node_modules', 'vitest', 'vitest.mjs'),
      'run',
      `--config=${config}`,
      // A file named on the command line belongs to one of the two.
      '--passWithNoTests',
      '--reporter=default',
      '--reporter=json',
      `--outputFile.json=${outputFile}`,
      ...process.argv.slice(2),
    ],
    { cwd: root, stdio: 'inherit' },
  )
  ok &&= status === 0
  try {
    const report = JSON.parse(readFileSync(outputFile, 'utf8'))
    counts.passed += report.numPassedTests
    counts.failed += report.numFailedTests + report.testResults.filter(failedAsWhole).length
    counts.skipped += report.numPendingTests
    for (const { meta } of report.testResults.flatMap((file) => file.assertionResults))
      if (meta.lacking) lacking.add(meta.lacking)
  } catch {
    ok = false
  }
}
rmSync(results, { recursive: true, force: true })
const skipped = counts.skipped > 0 ? `, ${counts.skipped} skipped` : ''
console.log(`\n${counts.passed} passed, ${counts.failed} failed${skipped}`)
for (const program of lacking) console.log(`Some were left out: they need ${program}.`)
// In CI nobody reads which tests were left out, so that counts as a failure.
if (process.env.CI && lacking.size > 0) ok = false
process.exit(ok && counts.passed > 0 ? 0 : 1)

/** A file that could not even begin has no failed test to count. */
function failedAsWhole({ status, assertionResults }) {
  return status === 'failed' && !assertionResults.some((result) => result.status === 'failed')
}
