import { join } from 'node:path'
import { cutText } from '../../../shared/cut-text.ts'
import type { GitHeartbeat, GitRepoRow, RepoCommit } from '../../../shared/operations/model.ts'
import { isFolder } from '../../application/storage/files.ts'
import { changeGit, readGit } from '../../git/index.ts'
import type { EngineFrame } from '../core/frame.ts'
import { readSortedFolder } from '../core/reading.ts'

const LOG_TIMEOUT_MS = 6000
const DAY_MS = 86_400_000
const RECENT_KEPT = 6
const PULL_TIMEOUT_MS = 12_000
/** Enough to hide the start of each program, too few to crowd out the operator's own work. */
const RUNS_AT_ONCE = 6

/** The repositories beside the Core, itself included. Links would count one of them twice. */
function discoverRepos(frame: EngineFrame): string[] {
  return readSortedFolder(frame.workspaceRoot)
    .filter((entry) => entry.isDirectory())
    .map((entry) => entry.name)
    .filter((name) => isFolder(join(frame.workspaceRoot, name, '.git')))
}

/** The commits of the last day, and the newest of the week. */
export async function readHeartbeat(frame: EngineFrame): Promise<GitHeartbeat> {
  const remoteAuthor = authorPattern(frame.site.remoteAuthorPattern)
  const rows = await inParallel(discoverRepos(frame), (repo) =>
    readRepository(join(frame.workspaceRoot, repo), repo, remoteAuthor),
  )
  const newest = rows
    .filter((row) => row.last)
    .sort((a, b) => Date.parse(b.last!.when) - Date.parse(a.last!.when))[0]
  return {
    repos: rows.sort((a, b) => b.commits - a.commits),
    total: rows.reduce((sum, row) => sum + row.commits, 0),
    lastOverall: newest ? { repo: newest.repo, ...newest.last! } : null,
  }
}

async function readRepository(
  folder: string,
  repo: string,
  remoteAuthor: RegExp | null,
): Promise<GitRepoRow> {
  const log = await readGit(folder, ['log', '--since=7 days ago', '--format=%cI|%an|%s'], {
    timeout: LOG_TIMEOUT_MS,
  })
  if (!log.ok) return { repo, commits: 0, mac: 0, mini: 0, last: null, recent: [], err: true }
  const week = log.stdout
    .split('\n')
    .filter((line) => line !== '')
    .map((line): RepoCommit => {
      const [when = '', who = '', ...subject] = line.split('|')
      const host = remoteAuthor?.test(who) ? 'mini' : 'mac'
      return { when, who, subject: subject.join('|'), host }
    })
  const dayAgo = Date.now() - DAY_MS
  const commits = week.filter(({ when }) => Date.parse(when) >= dayAgo)
  const mini = commits.filter(({ host }) => host === 'mini').length
  return {
    repo,
    commits: commits.length,
    mac: commits.length - mini,
    mini,
    last: commits[0] ?? null,
    recent: week.slice(0, RECENT_KEPT),
  }
}

function authorPattern(source: string): RegExp | null {
  try {
    return source ? new RegExp(source, 'i') : null
  } catch {
    return null
  }
}

export interface PullResult {
  repo: string
  ok: boolean
  msg?: string
}

/** Only on the operator's explicit request. A pull that would merge fails instead. */
export async function pullRepositories(frame: EngineFrame): Promise<PullResult[]> {
  const results: PullResult[] = []
  for (const repo of discoverRepos(frame)) {
    const pull = await changeGit(join(frame.workspaceRoot, repo), ['pull', '--ff-only'], {
      timeout: PULL_TIMEOUT_MS,
    })
    const [firstLine = ''] = pull.stderr.trim().split('\n')
    results.push(
      pull.ok
        ? { repo, ok: true }
        : { repo, ok: false, msg: cutText(firstLine || 'git failed', 50) },
    )
  }
  return results
}

async function inParallel<Item, Result>(
  items: Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = new Array(items.length)
  const queue = items.entries()
  const lane = async () => {
    for (const [index, item] of queue) results[index] = await work(item)
  }
  await Promise.all(Array.from({ length: RUNS_AT_ONCE }, lane))
  return results
}
