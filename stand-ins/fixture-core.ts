/*
 * Builds a complete workspace on disk from the texts in fixture-content.ts. createFixtureCore lets
 * ensureLocalCore prepare the folder, then writes the business files, the runtime files and, last,
 * a git history over what is there. That order is required, because the commits add paths that
 * must already exist and rely on the .gitignore written before. Times are counted back from one
 * shared now, so a fixed now gives repeatable timestamps. All writing is synchronous, and a
 * failing git command or file operation throws to the caller, leaving the folder half filled.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { devNull } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { ensureLocalCore } from '../src/main/application/core/local-core.ts'
import {
  APPROVAL,
  AUTOMATIONS,
  type Automation,
  DOCUMENTS,
  MEMORIES,
  NOTES,
  NOTIFICATIONS,
  PROJECT_REGISTRY,
  priorities,
  registryMarkdown,
  runEvents,
  WORKSPACE_MAP,
} from './fixture-content.ts'

const HOUR_MS = 3_600_000
const STARTER_TREE = join(import.meta.dirname, '..', 'src', 'main', 'starter-core')

interface FixtureOptions {
  /** `large` has 500 automations, 50,000 run events and 20 repositories beside the Core. */
  size?: 'small' | 'large'
  /**
   * The moment that file times, log entries and commit dates count back from. Pass a fixed one
   * when a test compares dates.
   */
  now?: Date
}

/**
 * Fills a folder with the Core of a small business at work: automations with runs, agents with
 * memories, notes, notifications and a git history. Times are near `now`.
 */
export function createFixtureCore(
  folder: string,
  { size = 'small', now = new Date() }: FixtureOptions = {},
): string {
  const core = ensureLocalCore(folder, STARTER_TREE)
  // The large list repeats the twelve patterns under new names, while scripts, logs and runner
  // records still come from AUTOMATIONS itself.
  const automations = size === 'large' ? manyAutomations(500) : AUTOMATIONS
  writeBusiness(core, automations, now)
  writeRuntime(core, automations, size === 'large' ? 50_000 : 240, now)
  // Must follow both writers. The last commit takes in orrelin-mind, where writeRuntime has put
  // the day's decisions report; written later, that file would show up as untracked.
  writeHistory(core, now)
  if (size === 'large') {
    for (let number = 1; number <= 20; number += 1) {
      // Siblings lie next to the Core, not inside it: a Core in work/core gets work/core-project-1
      // to work/core-project-20.
      writeSibling(join(dirname(core), `${basename(core)}-project-${number}`), number, now)
    }
  }
  return core
}

/**
 * Goes round AUTOMATIONS and appends a running number, which keeps the names distinct: index 12 is
 * the first pattern again, as "Morning briefing 13". Script names are not numbered, so copies of
 * one pattern share a script and a log.
 */
export function manyAutomations(count: number): Automation[] {
  return Array.from({ length: count }, (_, index) => {
    const pattern = AUTOMATIONS[index % AUTOMATIONS.length]!
    return { ...pattern, name: `${pattern.name} ${index + 1}` }
  })
}

function writeBusiness(core: string, automations: Automation[], now: Date): void {
  const project = 'orrelin-mind/canon/projects/orrelin-os-kelvo'
  // One placeholder for each script, holding a single comment line in the syntax of its language:
  // # for shell, // for the .mjs files. Entries without a script yield an empty array, which
  // flatMap drops.
  const scripts = AUTOMATIONS.flatMap(({ name, script }) =>
    script ? [[`scripts/${script}`, `${script.endsWith('.sh') ? '#' : '//'} ${name}\n`]] : [],
  )
  writeFiles(core, {
    ...DOCUMENTS,
    ...Object.fromEntries(scripts),
    'orrelin-mind/AUTOMATIONS.md': registryMarkdown(automations),
    [`${project}/registry.json`]: json(PROJECT_REGISTRY),
    [`${project}/workspace-map.json`]: json(WORKSPACE_MAP),
    ...Object.fromEntries(
      MEMORIES.map(({ agent, title, type }, index) => [
        `orrelin-mind/cards/${agent}-${type}.md`,
        `---\nagent: ${agent}\ntitle: ${title}\ntype: ${type}\nstatus: active\nupdated: ${hoursAgo(now, 5 + index * 9)}\n---\n${title}.\n`,
      ]),
    ),
  })
}

function writeRuntime(core: string, automations: Automation[], runs: number, now: Date): void {
  // Expects rows newest first and gives back lines oldest first, as an appended log would have
  // them. The time is set before the reversal, so the first row is the one that is half an hour
  // old. A row with a ts of its own would keep it, because the row is spread last.
  const stamped = (rows: object[], hoursApart: number) =>
    rows
      .map((row, index) => ({ ts: hoursAgo(now, 0.5 + index * hoursApart), ...row }))
      .reverse()
      .map((row) => `${JSON.stringify(row)}\n`)
      .join('')
  // One record for each automation that has run, ten in both sizes. The glaze stock check becomes
  // run-3 with status "error" and, at 2 hours apart, an age of 4.5 hours.
  const runnerRuns = AUTOMATIONS.filter((automation) => automation.lastExit !== undefined).map(
    ({ name, agent, lastExit }, index) => ({
      id: `run-${index + 1}`,
      automation: name,
      agent: agent.toLowerCase(),
      gates: [],
      status: lastExit === 0 ? 'completed' : 'error',
      summary: lastExit === 0 ? `${name} finished.` : `${name} stopped with exit code ${lastExit}.`,
      executed: [],
    }),
  )
  writeFiles(core, {
    'orrelin-mind/runtime/kelvo/runs.jsonl': runEvents(automations, runs, now),
    'orrelin-mind/runtime/inbox/daily_priorities.md': priorities(now),
    // Without this file, the day's decisions would count as stale from half past eight on.
    [`orrelin-mind/archive/reports/executive-decisions-${localDay(now)}.md`]:
      '# Decisions\n\nNone today.\n',
    'orrelin-mind/runtime/monitor/memwatch.status': 'ok: 9.2 GB free, no process above its limit\n',
    'orrelin-mind/runtime/monitor/memwatch.heartbeat': `${Math.floor(now.getTime() / 1000)}\n`,
    'orrelin-mind/runtime/monitor/codex-watch.status': 'ok: 2 sessions, none idle\n',
    'orrelin-mind/runtime/monitor/codex-watch.heartbeat': `${Math.floor(now.getTime() / 1000)}\n`,
    '.orrelin/notes/notes.jsonl': stamped(
      NOTES.map((text) => ({ text })),
      7,
    ),
    '.orrelin/notifications/feed.jsonl': stamped(NOTIFICATIONS, 3),
    '.orrelin/approvals/wholesale-reminder.json': json({
      ...APPROVAL,
      createdAt: hoursAgo(now, 0.5),
    }),
    '.orrelin/runs/runs.jsonl': stamped(runnerRuns, 2),
  })
  for (const [index, { name, script }] of AUTOMATIONS.entries()) {
    if (!script) continue
    const log = join(core, 'logs', `${script.replace(/\.\w+$/, '')}.log`)
    writeFile(log, `${hoursAgo(now, index + 1)} ${name} started\n`)
    const modified = new Date(now.getTime() - (index + 1) * HOUR_MS)
    // Must come after the write, which sets the time to the present. The file then looks as old as
    // the line in it: the order sync's log, at index 1, is 2 hours old.
    utimesSync(log, modified, modified)
  }
}

/** Work moves from testing over staging to main; some of it waits at each step. */
function writeHistory(core: string, now: Date): void {
  const repository = createRepository(core)
  // Oldest first, 30, 24, 18, 12 and 6 hours ago. A branch is created at the commit just made and
  // not checked out, so work goes on in testing. That leaves main with two commits, staging with
  // three and testing with five, and scripts/branch-sync.js finds two commits waiting for staging
  // and one for main.
  const steps: [subject: string, author: string, paths: string[], branch?: string][] = [
    ['Set up the Core', 'Studio Operator', ['README.md', '.gitignore', 'package.json', 'agents']],
    ['Add the studio scripts', 'Hadrel', ['scripts'], 'main'],
    ['Write down where we stand', 'Studio Operator', ['strategy'], 'staging'],
    ['Weekly shop report and glaze trials', 'Penfra', ['reports']],
    ['Register the automations', 'Oskin', ['orrelin-mind']],
  ]
  for (const [index, [subject, author, paths, branch]] of steps.entries()) {
    repository.commit(subject, author, hoursAgo(now, 30 - index * 6), paths)
    if (branch) repository.git('branch', branch)
  }
  // Written after the last commit on purpose: this changes a tracked file, and the next call adds
  // an untracked one, so the working tree has both kinds of open change.
  writeFile(
    join(core, 'reports', 'glaze-trials.md'),
    '# Glaze trials\n\nMoss green: one thin coat.\n',
  )
  writeFile(
    join(core, 'strategy', 'second-class.md'),
    '# A second class\n\nThursdays, ten places.\n',
  )
}

function writeSibling(folder: string, number: number, now: Date): void {
  // Creates the folder as well, which git needs as its working directory.
  writeFile(join(folder, 'README.md'), `# Project ${number}\n`)
  const repository = createRepository(folder)
  repository.commit('Start', 'Studio Operator', hoursAgo(now, number), ['README.md'])
}

function createRepository(folder: string) {
  const git = (...args: string[]) => run(args)
  const run = (args: string[], environment: NodeJS.ProcessEnv = {}) =>
    execFileSync('git', args, {
      cwd: folder,
      stdio: ['ignore', 'ignore', 'pipe'],
      // The settings of whoever runs the tests must not matter.
      env: {
        PATH: process.env.PATH,
        GIT_CONFIG_GLOBAL: devNull,
        GIT_CONFIG_NOSYSTEM: '1',
        ...environment,
      },
    })
  git('init', '--quiet', '--initial-branch=testing')
  // Later commits need an author, whom the machine may not know.
  git('config', 'user.name', 'Studio Operator')
  // Kept in the repository's own config, so it also serves commits made later by other code. The
  // commits below override it through their environment.
  git('config', 'user.email', 'studio.operator@quillmere.example')
  return {
    git,
    commit(subject: string, author: string, date: string, paths: string[]) {
      git('add', '--', ...paths)
      const email = `${author.toLowerCase().replaceAll(' ', '.')}@quillmere.example`
      run(['commit', '--quiet', '--message', subject], {
        GIT_AUTHOR_NAME: author,
        GIT_AUTHOR_EMAIL: email,
        GIT_AUTHOR_DATE: date,
        GIT_COMMITTER_NAME: author,
        GIT_COMMITTER_EMAIL: email,
        GIT_COMMITTER_DATE: date,
      })
    },
  }
}

function writeFiles(root: string, files: Record<string, string>): void {
  for (const [path, content] of Object.entries(files)) writeFile(join(root, path), content)
}

function writeFile(file: string, content: string): void {
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
}

function json(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`
}

/**
 * The day in the machine's own time zone. Months count from 0, so March arrives as 2 and leaves as
 * "03".
 */
function localDay(date: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')
}

function hoursAgo(now: Date, hours: number): string {
  return new Date(now.getTime() - hours * HOUR_MS).toISOString()
}
