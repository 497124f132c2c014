import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { safeStat, writeFileIfMissing } from '../storage/files.ts'
import { AGENTS, BRANCHES, HUMAN_GATES, type SeededAgent } from './starter-agents.ts'

const FOLDERS = [
  'agents',
  'clients',
  'scripts',
  'security',
  'orrelin-mind/runtime/kelvo',
  'orrelin-mind/runtime/sessions',
  'orrelin-mind/canon/global',
]

/**
 * Seeds a writable Core, or fills in what is missing from one. The operator's files are never
 * overwritten. Throws when the folder can't be written.
 */
export function ensureLocalCore(root: string, starterTree: string): string {
  const core = resolve(root)
  for (const folder of ['', ...FOLDERS]) mkdirSync(join(core, folder), { recursive: true })
  const seed = (file: string, content: string) => writeFileIfMissing(join(core, file), content)

  const registry = {
    agents: AGENTS,
    branches: BRANCHES,
    humanGates: HUMAN_GATES,
    openDecisions: [],
  }
  seed('agents/registry.json', json(registry))
  for (const agent of AGENTS) {
    const promptSource = `agents/${agent.id}/prompt.md`
    seed(`agents/${agent.id}/config.json`, json({ name: agent.name, promptSource }))
    seed(promptSource, starterPrompt(agent))
  }
  seed('orrelin-mind/canon/global/security.md', SECURITY_CANON)
  seed('README.md', README)
  copyTreeIfMissing(starterTree, core)
  return core
}

function copyTreeIfMissing(source: string, destination: string): void {
  const kind = safeStat(source)
  if (kind?.isDirectory()) {
    mkdirSync(destination, { recursive: true })
    for (const name of readdirSync(source)) {
      copyTreeIfMissing(join(source, name), join(destination, name))
    }
  } else if (kind?.isFile() && !safeStat(destination)) {
    writeFileIfMissing(destination, readFileSync(source))
  }
}

function json(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`
}

function starterPrompt({ name, role, owns }: SeededAgent): string {
  return `# ${name} — ${role}

You are ${name}, ${role} in the Orrelin Order, the operator's 8-agent operating model.
You own: ${owns}
Work local-first inside this Core. Treat money, credentials, external sends, and judgment calls as human-gated — stop and ask.
Keep answers concrete and scoped to your domain; hand anything outside it to the right officer.
`
}

const SECURITY_CANON = `---
owner: ithra
status: starter
last_reviewed: 2026-06-07
freshness: starter
---

## Hard rules
- Do not print secrets
- Stop for money, credentials, external sends, and judgment calls
- Keep local workspace files local unless the user explicitly asks an AI or integration to read them
`

const README = `# Orrelin Core

This local starter Core was created by Orrelin OS so terminals, sessions, tasks, and runtime logs have a writable home.
When you have a Core of your own, connect it in Settings, under “Connected Core”.
`
