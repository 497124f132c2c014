import { basename } from 'node:path'
import { cutText } from '../../../shared/cut-text.ts'
import type { CampaignLine, HandoffEntry } from '../../../shared/operations/model.ts'
import type { DecisionQueueSummary, PrioritiesSummary } from '../../../shared/operations/types.ts'
import { stripMd } from '../../../shared/schedules/inline-markdown.ts'
import { parseRecord, record, text, textList } from '../../../shared/values.ts'
import { ARCHIVED_SNAPSHOT } from '../../application/core/core-places.ts'
import { readText } from '../../application/storage/files.ts'
import type { EngineFrame } from '../core/frame.ts'
import { ageInHours, listFiles } from '../core/reading.ts'

const LEADING_MARKS = /^(?:[\s🔥⚡✅✔✓📌📍•]|\uFE0F)+/u

type Places = [string, ...string[]]

export const PRIORITIES_PLACES: Places = [
  'orrelin-mind/runtime/inbox/daily_priorities.md',
  `${ARCHIVED_SNAPSHOT}/inbox/daily_priorities.md`,
  'inbox/daily_priorities.md',
]

export function outreachPlaces(fileName: string): Places {
  return [
    `orrelin-mind/runtime/outreach/${fileName}`,
    `${ARCHIVED_SNAPSHOT}/outreach/${fileName}`,
    `data/outreach/${fileName}`,
  ]
}

export function parsePriorities(frame: EngineFrame, now: number): PrioritiesSummary {
  const file = frame.locate(...PRIORITIES_PLACES)
  const ageH = ageInHours(file, now)
  const content = readText(file)
  if (!content) return { exists: false, ageH, operatorItems: [], dateLabel: null }
  const operatorItems = operatorBlock(content, frame.site.operatorName)
    .split('\n')
    .flatMap((line) => /^\s*\d+\.(.*)/.exec(line)?.[1] ?? [])
    .map((item) => cutText(stripMd(item).replace(LEADING_MARKS, ''), 70))
    .slice(0, 3)
  return {
    exists: true,
    ageH,
    operatorItems,
    dateLabel: /\d{4}-\d{2}-\d{2}/.exec(content)?.[0] ?? null,
  }
}

/** The operator's part of the priorities. Each person's begins with the name in bold. */
function operatorBlock(content: string, operatorName: string): string {
  const literalName = operatorName.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  const [, block = ''] = content.split(new RegExp(`\\*\\*${literalName}\\*\\*`, 'i'))
  const end = block.search(/\n[ \t]*\*\*[A-Z]/)
  return end < 0 ? block : block.slice(0, end)
}

export function parseDecisionQueue(frame: EngineFrame): DecisionQueueSummary {
  const [first, ...others] = textList(frame.site.decisionQueueRels)
  const file = first
    ? frame.locate(first, ...others)
    : frame.locate('orrelin-mind/runtime/inbox/decision-queue.md', 'inbox/decision-queue.md')
  const content = readText(file)
  if (!content) return { exists: false, queued: 0, items: [] }
  const [, section = ''] = content.split(/^##[^\S\n]*active[^\S\n]+queue[^\n]*/im)
  const [active = ''] = section.split(/^##\s/m)
  const queued = active.split('\n').filter((line) => line.startsWith('### '))
  return {
    exists: true,
    queued: queued.length,
    items: queued.slice(0, 4).map((line) => cutText(stripMd(line.slice(4)), 64)),
  }
}

export function readOutreach(frame: EngineFrame, fileName: string, label: string): CampaignLine {
  const content = readText(frame.locate(...outreachPlaces(fileName)))
  if (content === null) return { label, line: 'no data file' }
  const summary = parseRecord(content)
  if (!summary) return { label, line: 'parse error' }
  const status = text(summary.status)
  if (status && status !== 'ok' && status !== 'configured') {
    return { label, status, line: 'not configured' }
  }
  const { sent, opens, open, replies, connections } = record(summary.aggregate)
  const figures = [
    [sent, 'sent'],
    [opens ?? open, 'open'],
    [replies, 'reply'],
    [connections, 'conn'],
  ]
    .filter(([value]) => value !== undefined && value !== null)
    .map(([value, unit]) => `${value} ${unit}`)
  const campaigns = Array.isArray(summary.campaigns) ? summary.campaigns.length : 0
  return { label, status: 'ok', line: figures.join(' · ') || `${campaigns} campaigns` }
}

export function recentHandoffs(frame: EngineFrame, now: number, count: number): HandoffEntry[] {
  return listFiles(frame.locate('orrelin-mind/handoffs', 'handoffs'), 0)
    .filter((file) => file.endsWith('.md'))
    .map((file) => ({ f: basename(file), ageH: ageInHours(file, now) }))
    .sort((a, b) => (a.ageH ?? Number.MAX_VALUE) - (b.ageH ?? Number.MAX_VALUE))
    .slice(0, count)
}
