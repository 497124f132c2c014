import { join } from 'node:path'
import { cutText } from '../../shared/cut-text.ts'
import { record, text } from '../../shared/values.ts'
import { LAYER_DIR, readRecordInside } from '../workspaces/layer-folder.ts'

const ONBOARDING_FIRST_TASK_LABELS = new Map([
  ['research', 'research a topic for you'],
  ['tasks', 'set up and organize your task board'],
  ['repo-audit', 'audit this repo and report what it finds'],
  ['content', 'draft a first piece of content'],
])

const NAME_LENGTH = 80

/**
 * What the operator's own agent is asked to do in a folder that was just connected. The app watches
 * the folder's notifications for the line that this asks for.
 */
export function buildSetupPrompt(root: string): string {
  const manifest = readRecordInside(root, join(root, LAYER_DIR, 'workspace.json'))
  const { name, firstTask } = record(manifest?.onboarding)
  const owner = ownerName(name)
  const offer =
    ONBOARDING_FIRST_TASK_LABELS.get(text(firstTask)) ?? 'pick a useful first task together'
  return [
    'You are connecting this workspace to Orrelin OS: its desktop app watches the `.orrelin/` folder of this repository while you work.',
    '',
    "Read `.orrelin/workspace.json` first (the owner's answers are in its `onboarding` block), then `.orrelin/guidelines.md`.",
    '',
    'IMPORTANT: the `.orrelin/` layer may be brand-new or already set up. Take an inventory of what is there before you do anything else.',
    'Look at `.orrelin/tasks/` (for example `tasks.jsonl`), `.orrelin/agents/`, `.orrelin/memory/`, `.orrelin/automations/`, `.orrelin/notifications/`, `.orrelin/boardroom/` and any installed skills.',
    'Where they hold real content, read and understand it and build the setup around it: adopt it, never recreate or overwrite it. Where the layer is essentially empty, set it up fresh.',
    '',
    'Then do, in order:',
    '1. Explore the workspace briefly and shallowly: the top-level structure, the README if there is one, package manifests. No deep file dumps.',
    "2. Write `.orrelin/memory/workspace-brief.md`: half a page that says what this workspace is, what its main moving parts are and 3 things an operator should know. Reflect what the layer already held rather than starting from a blank slate, and date it with today's date.",
    '3. If `CLAUDE.md` exists at the workspace root, make sure that the adapter block between `<!-- orrelin:begin -->` and `<!-- orrelin:end -->` is present and intact. Otherwise create `CLAUDE.md` with a description of the repository in 5 to 10 lines, followed by that block. Never duplicate the block.',
    '4. Append exactly ONE line to `.orrelin/notifications/feed.jsonl`, in this form, with the time in UTC:',
    `{"ts":"<iso-now>","agent":"oskin","type":"workspace.connected","title":"Workspace connected","body":"<greet ${owner} by name, then one sentence naming one concrete thing you noticed in this repo or in its existing .orrelin setup>"}`,
    `5. Tell the owner that setup is complete, then offer to ${offer}, and wait for the go-ahead without starting it.`,
    '',
    'Rules: stay inside this workspace; do not push, deploy or send anything outside; keep changes to the files named above; never overwrite `.orrelin/` content that the owner already has.',
  ].join('\n')
}

/** The owner's name without signs that would break the line of JSON in which it stands. */
function ownerName(name: unknown): string {
  const plain = text(name).replace(/["\\\p{Cc}]+/gu, ' ')
  return cutText(plain.trim(), NAME_LENGTH) || 'there'
}
