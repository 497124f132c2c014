/** A made-up pottery studio with a web shop and evening classes. */

const HOUR_MS = 3_600_000

/**
 * One row of the studio's automation table. The name, schedule, agent and purpose are printed by
 * registryMarkdown; script and lastExit stay out of the table and decide which script files, logs
 * and run events an automation gets.
 */
export interface Automation {
  name: string
  /**
   * Free text that goes into the table as it stands. The entries mix clock times, cron expressions
   * with and without backticks, and words such as "manual", so no single format can be assumed.
   */
  schedule: string
  /**
   * Capitalised for display. The runner's records use the lower-case form, and the notifications
   * and memories below are written that way too, so "Oskin" here and "oskin" there are the same
   * agent.
   */
  agent: string
  purpose: string
  /**
   * A bare file name with its extension. The folder is put in front later, and the log's name
   * comes from replacing the extension: order-sync.mjs gives logs/order-sync.log. An automation
   * without a script gets no script file, no log and no command in its run events.
   */
  script?: string
  /** Exit code of its last run; absent when it never ran. */
  lastExit?: number
}

/**
 * The order counts: runEvents takes the finished entries in turn, and the age of a log file
 * follows from its entry's position. Ten of the twelve have a lastExit. Only the glaze stock check
 * ends with a code other than 0, so it supplies the failed run, and only the newsletter draft has
 * no script. Changing either entry removes that case from the fixture.
 */
export const AUTOMATIONS: Automation[] = [
  {
    name: 'Morning briefing',
    schedule: '06:45 daily',
    agent: 'Oskin',
    purpose:
      'Orders, kiln plan and class bookings of the day, by `bash scripts/morning-briefing.sh`',
    script: 'morning-briefing.sh',
    lastExit: 0,
  },
  {
    name: 'Order sync',
    schedule: '`*/20 7-20 * * *`',
    agent: 'Hadrel',
    purpose:
      'Brings shop orders into the packing list with `node scripts/order-sync.mjs --since today`',
    script: 'order-sync.mjs',
    lastExit: 0,
  },
  {
    name: 'Glaze stock check',
    schedule: '07:30 Mon',
    agent: 'Oskin',
    purpose: 'Warns before a glaze runs out: `node scripts/glaze-stock.mjs`',
    script: 'glaze-stock.mjs',
    lastExit: 2,
  },
  {
    name: 'Class reminders',
    schedule: '16:00 daily',
    agent: 'Ilvo',
    purpose: 'Drafts reminders for tomorrow evening with `bash scripts/class-reminders.sh`',
    script: 'class-reminders.sh',
    lastExit: 0,
  },
  {
    name: 'Weekly shop report',
    schedule: '18:00 Fri',
    agent: 'Penfra',
    purpose:
      'Turnover and margins by product, `node scripts/shop-report.mjs`, into reports/shop-weekly.md',
    script: 'shop-report.mjs',
    lastExit: 0,
  },
  {
    name: 'Newsletter draft',
    schedule: '0 9 1,15 * *',
    agent: 'Truvo',
    purpose: 'Prepares the newsletter for review from agents/prompts/newsletter.md',
    lastExit: 0,
  },
  {
    name: 'Product photos',
    schedule: 'manual',
    agent: 'Lumo',
    purpose: 'Cuts out and names new product images, `bash scripts/product-photos.sh`',
    script: 'product-photos.sh',
  },
  {
    name: 'Review replies',
    schedule: '10:15 daily',
    agent: 'Ilvo',
    purpose: 'Drafts answers to shop reviews with `bash scripts/review-replies.sh`',
    script: 'review-replies.sh',
    lastExit: 0,
  },
  {
    name: 'Invoice check',
    schedule: '08:00 Tue',
    agent: 'Penfra',
    purpose: 'Finds unpaid wholesale invoices: `node scripts/invoice-check.mjs`',
    script: 'invoice-check.mjs',
    lastExit: 0,
  },
  {
    name: 'Backup to the studio server',
    schedule: '30 2 * * *',
    agent: 'Hadrel',
    purpose: 'Copies the Core and the shop data with `bash scripts/backup.sh`',
    script: 'backup.sh',
    lastExit: 0,
  },
  {
    name: 'Market research digest',
    schedule: '09:00 Wed',
    agent: 'Wescot',
    purpose: 'What other studios launch, `bash scripts/research-digest.sh`',
    script: 'research-digest.sh',
    lastExit: 0,
  },
  {
    name: 'Privacy sweep',
    schedule: 'first Monday of the month',
    agent: 'Ithra',
    purpose: 'Looks for customer data outside the shop, `bash scripts/privacy-sweep.sh`',
    script: 'privacy-sweep.sh',
  },
]

/**
 * The group names under clients must be keys of groups. The keywords and hints are words that also
 * occur in the names and purposes of AUTOMATIONS, such as "invoice" in "Invoice check", so
 * rewording an automation can leave a group without a match.
 */
export const PROJECT_REGISTRY = {
  groups: {
    outreach: { label: 'Outreach', keywords: ['newsletter', 'review'], hints: ['reminder'] },
    finance: { label: 'Finance', keywords: ['invoice', 'turnover'], hints: [] },
    content: { label: 'Content', keywords: ['photos', 'images'], hints: [] },
    infra: { label: 'Infrastructure', keywords: ['backup', 'sync'], hints: ['stock'] },
    security: { label: 'Security', keywords: ['privacy'], hints: [] },
  },
  clients: [
    { id: 'shop', label: 'Web shop', groups: ['outreach', 'content', 'infra'] },
    { id: 'wholesale', label: 'Wholesale', groups: ['finance'] },
  ],
  deliverables: [],
}

/**
 * The paths lead to files that the finished fixture holds: the report, strategy and prompt files
 * come from DOCUMENTS, the script from the order sync's entry in AUTOMATIONS, and the log from the
 * runtime files. Renaming one of them there means changing it here too.
 */
export const WORKSPACE_MAP = {
  version: 1,
  generatedFor: 'Quillmere Kiln',
  notes: ['The studio, its shop and its classes.'],
  nodes: {
    shop: {
      label: 'Web shop',
      summary: 'Orders, stock and the weekly figures.',
      folders: ['reports'],
      files: ['strategy/executive_context.md'],
      workflows: ['scripts/order-sync.mjs'],
      logs: ['logs/order-sync.log'],
      prompts: ['agents/prompts/newsletter.md'],
      safeActions: ['Read the packing list'],
    },
  },
}

/** Files that don't depend on the time. */
export const DOCUMENTS: Record<string, string> = {
  'agents/prompts/newsletter.md':
    '# Newsletter\n\nWarm and short. One new piece, one class, one story from the studio.\n',
  'strategy/executive_context.md':
    '# Where we stand\n\nQuillmere Kiln sells stoneware online and teaches two evenings a week.\nThis season: fewer shapes, deeper stock, and a second class on Thursdays.\n',
  'reports/shop-weekly.md':
    '# Shop, last week\n\n| Product | Sold | Margin |\n| --- | --- | --- |\n| Breakfast bowl | 41 | 58% |\n| Tall mug | 37 | 61% |\n| Serving plate | 12 | 49% |\n',
  'reports/glaze-trials.md':
    '# Glaze trials\n\nMoss green runs at 1240 °C. Keep the thinner coat for plates.\n',
  'orrelin-mind/handoffs/thursday-class.md':
    '# Thursday class\n\nIlvo has eleven names on the list. Oskin: confirm the second wheel rental.\n',
  'orrelin-mind/handoffs/autumn-catalogue.md':
    '# Autumn catalogue\n\nLumo finished the cover. Truvo writes the product texts next.\n',
  'orrelin-mind/runtime/inbox/decision-queue.md':
    '# Decisions\n\n## Active queue\n\n### Raise the price of the serving plate by 6%?\nMargin fell below half.\n\n### Rent a third wheel for the Thursday class?\nEleven people, nine places.\n\n## Done\n\n### Ship to two more countries\n',
  'orrelin-mind/runtime/outreach/smartlead-summary.json': `${JSON.stringify({
    status: 'ok',
    aggregate: { sent: 120, opens: 71, replies: 9 },
    campaigns: [{ name: 'Cafés that buy tableware' }],
  })}\n`,
  'orrelin-mind/runtime/state/boardroom-relay/thursday-class.md':
    '# A second evening class\n\n**Issue:** Is a second weekly class worth the kiln time?\n\n## Turn 1 — Oskin (COO) · 09:10\n\nEleven people wait. Thursday is the only free evening.\n\n## Turn 2 — Penfra (CFO) · 09:14\n\nAt nine places it earns more an hour than wholesale. I am for it.\n\n## Turn 3 — Ithra (Compliance) · 09:19\n\nThe room holds twelve. Keep the list at ten with the teacher.\n',
  'scripts/branch-sync.js': `const { execFileSync } = require('node:child_process')
const compare = (from, to) => {
  const counts = execFileSync('git', ['rev-list', '--left-right', '--count', from + '...' + to])
  const [behind, ahead] = String(counts).trim().split(/\\s+/).map(Number)
  return { ahead, behind }
}
const flow = {
  'testing to staging': compare('staging', 'testing'),
  'staging to main': compare('main', 'staging'),
}
const actions = Object.entries(flow)
  .filter(([, { ahead }]) => ahead > 0)
  .map(([name, { ahead }]) => 'Promote ' + name + ': ' + ahead + ' commits wait.')
console.log(JSON.stringify({ ok: true, flow, actions }))
`,
  'scripts/orrelin-os.js': `const { existsSync } = require('node:fs')
console.log(existsSync('agents/registry.json') ? 'Skill registry: ok' : 'Skill registry: missing')
`,
  'package.json': `${JSON.stringify({ name: 'quillmere-core', private: true, scripts: { test: 'node scripts/orrelin-os.js doctor' } }, null, 2)}\n`,
  '.gitignore': 'logs/\n.orrelin/\norrelin-mind/runtime/\n',
}

/**
 * Newest first. The fixture stamps them 7 hours apart from half an hour ago, so the four are 0.5,
 * 7.5, 14.5 and 21.5 hours old, and then writes them oldest first.
 */
export const NOTES = [
  'Ask the clay supplier about the finer stoneware body.',
  'The moss green bowls sold out in two days. Plan a second firing.',
  'Idea: a class where people glaze the mug they drink from that evening.',
  'New parcel boxes are 2 cm too low for the tall vase.',
]

/**
 * Newest first, like the notes, but 3 hours apart. The first entry belongs to APPROVAL: its
 * approvalId and gate must stay equal to the id and gate there, or the notification points to an
 * approval that doesn't exist.
 */
export const NOTIFICATIONS = [
  {
    level: 'action',
    title: 'Approve the wholesale reminder',
    body: 'Three invoices are more than 30 days late. The draft waits for you.',
    source: 'agent:penfra',
    requiresApproval: true,
    gate: 'external-send',
    approvalId: 'wholesale-reminder',
  },
  {
    level: 'warn',
    title: 'Cobalt glaze is running low',
    body: 'Enough for one more firing. Delivery takes eight days.',
    source: 'agent:oskin',
  },
  {
    level: 'info',
    title: 'Newsletter draft is ready',
    body: 'Truvo wrote it around the moss green bowls.',
    source: 'agent:truvo',
  },
  {
    level: 'info',
    title: 'Weekly shop report posted',
    body: 'Turnover up 8%, margin steady.',
    source: 'agent:penfra',
  },
]

/**
 * The pending request behind the first notification. The fixture adds createdAt when it writes the
 * file, half an hour before now, which is also the age of that notification. The file name repeats
 * the id, so a new id needs a new file name as well.
 */
export const APPROVAL = {
  id: 'wholesale-reminder',
  status: 'pending',
  automation: 'Invoice check',
  agent: 'penfra',
  gates: ['external-send'],
  summary: 'Send a friendly reminder to three wholesale customers.',
  actions: [
    {
      type: 'mail.send',
      gate: { gated: true, gateClass: 'external-send' },
      detail: 'Three reminders',
    },
  ],
}

/**
 * Agent and type together make the file name of a card, for example oskin-routine.md. Two entries
 * with the same pair would end up in one file, and the later one would win. The title goes into
 * the card's front matter without quotes, so it should hold nothing that YAML reads as syntax,
 * such as a colon followed by a space.
 */
export const MEMORIES = [
  { agent: 'oskin', title: 'Kiln runs best on Tuesdays and Fridays', type: 'routine' },
  { agent: 'truvo', title: 'Customers answer to stories, not to discounts', type: 'insight' },
  { agent: 'penfra', title: 'Wholesale pays after 41 days on average', type: 'finding' },
  { agent: 'wescot', title: 'Two studios nearby moved to subscriptions', type: 'research' },
]

/**
 * The date is the first ten characters of the ISO string, so it is the day in UTC. The lists are
 * fixed text, one bold heading for each owner with numbered lines below it.
 */
export function priorities(now: Date): string {
  return `# Priorities ${now.toISOString().slice(0, 10)}

**Operator**
1. ⚡ Decide on the serving plate's price
2. Unload the kiln before noon
3. Confirm the third wheel for Thursday

**Oskin**
1. Pack the wholesale order
`
}

/**
 * Builds one table row for each automation, in the order of the list. Nothing is escaped, so a
 * pipe or a line break in a field would split its row; backticks pass through and mark code in the
 * table.
 */
export function registryMarkdown(automations: Automation[]): string {
  const rows = automations.map(
    ({ name, schedule, agent, purpose }) => `| ${name} | ${schedule} | ${agent} | ${purpose} |`,
  )
  return `# Automations\n\n| Name | Schedule | Agent | Purpose |\n| --- | --- | --- | --- |\n${rows.join('\n')}\n`
}

/** Runs of the last days, oldest first. */
export function runEvents(automations: Automation[], count: number, now: Date): string {
  // Keeps automations that have an exit code, and 0 counts as one, which is why the test is for
  // undefined. At least one must remain when count is above 0: with none, the remainder below is
  // NaN and the destructuring throws.
  const finished = automations.filter((automation) => automation.lastExit !== undefined)
  // One event for each index, from the oldest to the newest. With 240 events and ten finished
  // automations, each automation gets 24 runs in a fixed rotation.
  const lines = Array.from({ length: count }, (_, index) => {
    const { name, script, lastExit = 0 } = finished[index % finished.length]!
    // Only the last round carries the real exit codes; earlier runs succeed. With 240 events and
    // ten automations the last round starts at index 230, so the glaze stock check fails at index
    // 232 with code 2 and has 0 in its 23 runs before. A count below the number of finished
    // automations makes every event a last one.
    const isLast = index >= count - finished.length
    // Events lie 0.4 hours apart: of 240, the first is 96 hours old and the last 24 minutes. An
    // automation without a script leaves command and log undefined, and JSON.stringify drops both
    // keys. The duration varies without being random, between 400 and 9399 ms; index 24 gives 400
    // + 9096 % 9000 = 496.
    return JSON.stringify({
      ts: new Date(now.getTime() - (count - index) * 0.4 * HOUR_MS).toISOString(),
      label: name,
      command: script ? `scripts/${script}` : undefined,
      rc: isLast ? lastExit : 0,
      log: script && `logs/${script.replace(/\.\w+$/, '')}.log`,
      durationMs: 400 + ((index * 379) % 9000),
    })
  })
  // The closing line break ends the last record, so another line can be appended without joining
  // it.
  return `${lines.join('\n')}\n`
}
