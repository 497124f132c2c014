import { relative, sep } from 'node:path'
import type { MindCard } from '../../shared/agents/mind.ts'
import { readText } from '../application/storage/files.ts'
import { byText } from '../files/file-entries.ts'
import { walk } from '../files/walk-files.ts'

interface OwnedCard extends MindCard {
  agent: string | null
}

const FRONT_MATTER = /^---\n([\s\S]*?)\n---/
const CURRENT = [null, 'active', 'canon']
const TIMES = ['updated', 'updated_at', 'valid_from', 'recorded_at', 'created', 'created_at']
/** The folder of cards that were copied for a single run. They don't count. */
const PACKETS = 'context-packets'

/** The cards below a folder that have the status "active" or "canon", or none. */
export async function readMindCards(folder: string): Promise<OwnedCard[]> {
  const cards: OwnedCard[] = []
  await walk(folder, Number.POSITIVE_INFINITY, (file) => {
    if (!file.endsWith('.md') || relative(folder, file).split(sep).includes(PACKETS)) return
    const card = readCard(readText(file) ?? '')
    if (card) cards.push(card)
  })
  return cards
}

function readCard(content: string): OwnedCard | null {
  const fields = FRONT_MATTER.exec(content)?.[1]?.split('\n')
  if (!fields) return null
  const read = (key: string) => {
    const line = fields.find((field) => field.startsWith(`${key}:`))
    const value = line?.slice(key.length + 1).trim()
    return value?.replace(/^["']/, '').replace(/["']$/, '') || null
  }
  if (!CURRENT.includes(read('status'))) return null
  return {
    agent: read('agent'),
    title: read('title'),
    type: read('type') ?? 'memory',
    ts: TIMES.map(read).find((time) => time !== null) ?? null,
  }
}

/** An agent's newest card. Of cards with the same time the first one counts. */
export function latestMindForAgent(cards: readonly OwnedCard[], agentId: string): MindCard | null {
  let latest: OwnedCard | null = null
  for (const card of cards) {
    if (card.agent !== agentId) continue
    if (!latest || byText(card.ts ?? '', latest.ts ?? '') > 0) latest = card
  }
  return latest && { title: latest.title, type: latest.type, ts: latest.ts }
}
