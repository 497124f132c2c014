// npm run bench [name …]: measures the built app and says where a figure is over its limit.
import { readdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import { prepareApp } from './prepare.mjs'
import { root } from './run.mjs'

await prepareApp()

const { runnerImport } = await import('vite')
const folder = join(root, 'bench')
const wanted = process.argv.slice(2)
const suites = readdirSync(folder)
  .filter((name) => name.endsWith('.ts'))
  .filter((name) => wanted.length === 0 || wanted.includes(basename(name, '.ts')))

let isMissed = false
for (const suite of suites) {
  const { module } = await runnerImport(join(folder, suite), { root, configFile: false })
  // Suites share parts, which measure nothing by themselves.
  if (!module.run) continue
  const started = Date.now()
  const figures = await module.run()
  const seconds = Math.round((Date.now() - started) / 1000)
  console.log(`\n${basename(suite, '.ts')} (${seconds} s)`)
  for (const figure of figures) {
    isMissed ||= misses(figure)
    console.log(`  ${describe(figure)}`)
  }
}
process.exit(isMissed ? 1 : 0)

function misses({ value, yardstick = 1, limit = Number.POSITIVE_INFINITY, least = 0 }) {
  return value > yardstick * limit || value < yardstick * least
}

function describe(figure) {
  const { name, value, unit, yardstick, limit, least } = figure
  const number = (amount) => amount.toLocaleString('en', { maximumSignificantDigits: 3 })
  const bound = (amount) => number(amount) + (yardstick === undefined ? ` ${unit}` : ' ×')
  return [
    `${number(value)} ${unit}`.padStart(14),
    name,
    yardstick !== undefined && `(${number(value / yardstick)} × ${number(yardstick)} ${unit})`,
    limit !== undefined && `at most ${bound(limit)}`,
    least !== undefined && `at least ${bound(least)}`,
    misses(figure) && 'MISSED',
  ]
    .filter(Boolean)
    .join('  ')
}
