import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const CALLS = '.orrelin/runner-calls.jsonl'

/** An approval's id, or for connectors `STAND_IN_RUNNER`, may name one of the kinds of `trouble`. */
const SCRIPT = `const { appendFileSync, readFileSync, writeFileSync } = require('node:fs')
const [option, id] = process.argv.slice(2)
const { ORRELIN_RUNNER_WRITE_LANE: lane, SHOP_TOKEN: token, STAND_IN_RUNNER: wrong } = process.env
appendFileSync('${CALLS}', JSON.stringify({ args: process.argv.slice(2), lane, token }) + '\\n')
const trouble = {
  fails() {
    console.error('x'.repeat(380) + ' SHOP_TOKEN=abcdefghijklmnopqrstuvwxyz')
    process.exit(2)
  },
  hangs: () => setInterval(() => {}, 1000),
  floods: () => setInterval(() => process.stdout.write('y'.repeat(1 << 20)), 1),
}[option === '--connectors' ? wrong : id]
if (trouble) trouble()
else if (option === '--connectors') {
  console.log('● billing  key:present phi_plane:false Shop billing')
  console.log('○ clinic  key:absent phi_plane:true')
  console.log('Write lane: disarmed')
} else {
  const file = '.orrelin/approvals/' + id + '.json'
  const status = option === '--approve' ? 'approved' : 'denied'
  const decided = { status, decidedBy: 'human', decidedAt: new Date().toISOString() }
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), ...decided }))
  console.log('Recorded: ' + status + '. Dry run, nothing was sent.')
}
`

interface RunnerCall {
  args: string[]
  /** Absent when the variable wasn't set at all. */
  lane?: string
  token?: string
}

/** Gives a Core an automation runner that records how it was started. */
export function addStandInRunner(core: string) {
  for (const folder of ['scripts', '.orrelin/approvals']) {
    mkdirSync(join(core, folder), { recursive: true })
  }
  writeFileSync(join(core, 'scripts', 'orrelin-runner.js'), SCRIPT)
  writeFileSync(join(core, CALLS), '')
  return {
    calls: (): RunnerCall[] =>
      readFileSync(join(core, CALLS), 'utf8')
        .split('\n')
        .filter(Boolean)
        .map((line) => JSON.parse(line)),
  }
}
