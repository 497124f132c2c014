import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { enterWorkbench } from '../stand-ins/enter-workbench.ts'
import { registryMarkdown, runEvents } from '../stand-ins/fixture-content.ts'
import { manyAutomations } from '../stand-ins/fixture-core.ts'
import { startRealApp } from '../stand-ins/real-app.ts'
import { type Figure, median } from './figure.ts'
import { openFresh } from './openings.ts'
import { measureKeys } from './presses.ts'

const JOBS = 120
const RUNS = 80
const DRAFTS = 300
const OPENINGS = 5
const IMPORTS = 5

export async function run(): Promise<Figure[]> {
  const folder = realpathSync.native(mkdtempSync(join(tmpdir(), 'orrelin-bench-automations-')))
  const app = await startRealApp()
  try {
    const { page, core } = app
    writeJobs(core)
    writeDrafts(join(folder, 'drafts'))
    writeLargeFolder(join(folder, 'large'))
    await enterFolder(page, join(folder, 'drafts'))
    const openings: number[] = []
    for (let count = 0; count < OPENINGS; count += 1) {
      openings.push(
        await openFresh(page, 'Automations', '[aria-label="Automations"] > li', JOBS + DRAFTS),
      )
    }
    const keys = await typeInFilter(page)
    return [
      {
        name: `Opening ${JOBS} jobs, ${RUNS} runs and ${DRAFTS} drafts until all rows are painted`,
        value: median(openings),
        unit: 'ms',
        limit: 150,
      },
      { name: 'Key to paint in its filter, median', value: median(keys), unit: 'ms', limit: 50 },
      ...(await measureImport(page, join(folder, 'large'))),
    ]
  } finally {
    await app.stop()
    rmSync(folder, { recursive: true, force: true })
  }
}

function writeFile(file: string, content: string): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

function writeJobs(core: string): void {
  const jobs = manyAutomations(JOBS)
  writeFile(join(core, 'orrelin-mind/AUTOMATIONS.md'), registryMarkdown(jobs))
  writeFile(join(core, 'orrelin-mind/runtime/kelvo/runs.jsonl'), runEvents(jobs, RUNS, new Date()))
}

function writeDrafts(folder: string): void {
  for (let index = 0; index < DRAFTS; index += 1) {
    const draft = {
      id: `draft-${index}`,
      name: `Draft ${index}`,
      enabled: index % 2 === 0,
      agent: 'oskin',
      schedule: '7:00 daily',
      prompt: 'Sum up what happened in the shop.\n'.repeat(20),
      purpose: 'Something to think about',
    }
    writeFile(join(folder, `.orrelin/automations/draft-${index}.json`), JSON.stringify(draft))
  }
}

/** 20,000 entries, some of which declare jobs. */
function writeLargeFolder(folder: string): void {
  for (let index = 0; index < 1000; index += 1) {
    const path = join(folder, `area-${index % 20}`, `part-${index}`)
    for (let file = 0; file < 19; file += 1) writeFile(join(path, `note-${file}.md`), 'note')
  }
  writeFile(join(folder, 'crontab'), '@daily backup the shop\n'.repeat(10))
}

async function enterFolder(page: Page, folder: string): Promise<void> {
  await page.evaluate(async (path) => {
    const os = window.kelvoOS
    await os.setActiveWorkspace((await os.addWorkspace(path)).id)
    localStorage.setItem('orrelin.automations.tour', 'done')
    localStorage.setItem('orrelin.automations.scope', 'all')
  }, folder)
  await enterWorkbench(page)
  // The snapshot has come by then, and with it the jobs.
  await page.evaluate(() => window.kelvoOS.getSnapshot())
  await wait(500)
}

async function typeInFilter(page: Page): Promise<number[]> {
  await page.getByRole('searchbox', { name: 'Filter automations' }).focus()
  const keys = [...'draft', ...Array.from({ length: 5 }, () => 'Backspace')]
  return measureKeys(page, [...keys, ...keys, ...keys])
}

/** Imports by turns with `find`, since other work on the machine would slow one of them alone. */
async function measureImport(page: Page, folder: string): Promise<Figure[]> {
  const id = await page.evaluate(
    async (path) => (await window.kelvoOS.addWorkspace(path)).id,
    folder,
  )
  const imports: number[] = []
  const finds: number[] = []
  const waits: number[] = []
  for (let round = 0; round < IMPORTS; round += 1) {
    rmSync(join(folder, '.orrelin'), { recursive: true, force: true })
    const started = performance.now()
    execFileSync('find', [folder], { stdio: 'ignore' })
    finds.push(performance.now() - started)
    const { took, longestWait } = await page.evaluate(importAndAsk, id)
    imports.push(took)
    waits.push(longestWait)
    if (readdirSync(join(folder, '.orrelin/automations')).length !== 10) {
      throw new Error('Not everything was imported')
    }
  }
  return [
    {
      name: 'Importing from a folder of 20,000 entries, beside find',
      value: median(imports),
      unit: 'ms',
      yardstick: median(finds),
      limit: 3,
    },
    {
      name: 'What another request waits meanwhile, at the longest',
      value: median(waits),
      unit: 'ms',
      limit: 20,
    },
  ]
}

/** Runs in the page: imports a folder, and times how long other requests wait meanwhile. */
async function importAndAsk(id: string): Promise<{ took: number; longestWait: number }> {
  const os = window.kelvoOS
  let [isDone, longestWait] = [false, 0]
  const started = performance.now()
  const imported = os.importAutomations(id).then((result) => {
    if (!result.ok) throw new Error(result.error)
    isDone = true
    return performance.now() - started
  })
  while (!isDone) {
    const asked = performance.now()
    await os.getUpdateStatus()
    longestWait = Math.max(longestWait, performance.now() - asked)
  }
  return { took: await imported, longestWait }
}
