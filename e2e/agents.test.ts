/*
 * Checks what a page can do with agents through `window.kelvoOS`: start them, talk to them, read
 * about them and install their skills. A small shell script runs in place of the `claude` program,
 * named to the app by an environment variable. It treats a launched brief and a folder's setup
 * alike, so its lines can be expected almost word for word. The app and the script are set up once
 * and shared by the tests.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RealApp, startRealApp } from '../stand-ins/real-app.ts'

/** Reports its end as its brief asks, and stays open. */
const AGENT = `#!/bin/sh
for brief; do :; done
printf '%s' "$brief" | sed -n "s/<iso-now>/$(date -u +%FT%TZ)/p" >> .orrelin/notifications/feed.jsonl
echo "A brief of \${#brief} characters"
read -r answer
echo "Heard: $answer"
`

const folder = mkdtempSync(join(tmpdir(), 'orrelin-agent-'))
let app: RealApp

beforeAll(async () => {
  const agent = join(folder, 'claude')
  // The script's empty loop leaves the last argument in `brief`. Out of that, `sed` copies only
  // the line with `<iso-now>`, with the current UTC time in its place, to the feed of the folder
  // it runs in. It then waits for one line of input.
  writeFileSync(agent, AGENT)
  chmodSync(agent, 0o755)
  app = await startRealApp('inherit', { ORRELIN_CLAUDE_BIN: agent })
})
afterAll(async () => {
  await app?.stop()
  rmSync(folder, { recursive: true, force: true })
})

test('an agent works on a long brief in sight, hears the operator and reports its end', async () => {
  const { page, core } = app
  // The words alone come to 7 × 2200 + 14 = 15414 characters, or 19814 bytes, as `ö` and `ß` take
  // two each. The printed length has five digits either way.
  const brief = `Paint the ${'größte '.repeat(2200)}vase`
  const { id, printed } = await page.evaluate(async (text) => {
    const os = window.kelvoOS
    const launched = await os.launchAgentWork('lumo', null, text)
    if (!launched.ok) throw new Error(launched.error)
    const { sessionId } = launched
    const printed = await new Promise<string>((resolve) => {
      let output = ''
      // Output is gathered before it is searched, since a word may arrive in pieces, such as
      // `charac` and `ters`. The `\r` in the reply is what the Enter key sends.
      const hear = (data: string) => {
        output += data
        if (output.includes('characters') && !output.includes('Heard')) {
          os.terminalWrite(sessionId, 'Use blue\r')
        }
      }
      // Both listeners are set before the acknowledgement, whose answer brings events of its own.
      // Output is thus taken from either way, whichever brings it first.
      os.onTerminalData(({ id, data }) => id === sessionId && hear(data))
      os.onTerminalExit(({ id }) => id === sessionId && resolve(output))
      void os.terminalAck(sessionId).then(({ events }) => {
        for (const event of events) if (event.kind === 'data') hear(event.data)
      })
    })
    return { id: sessionId, printed }
  }, brief)
  // The `s` flag lets `.*` run across the line breaks between the two lines.
  expect(printed).toMatch(/A brief of \d{5} characters.*Heard: Use blue/s)

  const notices = await page.evaluate(() => window.kelvoOS.getWorkspaceNotifications(5))
  // The script wrote this entry itself by following its brief, so the ids show that the brief
  // named the right run.
  expect(notices).toMatchObject({
    items: expect.arrayContaining([
      expect.objectContaining({ type: 'work.completed', agent: 'lumo', runId: id, sessionId: id }),
    ]),
  })
  const log = readFileSync(
    join(core, 'orrelin-mind/runtime/kelvo/workbench-command-log.jsonl'),
    'utf8',
  )
  // The log keeps the command with a placeholder, and no words of the brief may get into it.
  expect(log).toContain('"command":"claude <work brief>"')
  expect(log).not.toContain('Paint the')
})

test('a page sees who the agents are, what they posted and how to talk to them', async () => {
  const [mind, boardroom, chat] = await app.page.evaluate(() => {
    const { getMind, getBoardroom, agentChat } = window.kelvoOS
    return Promise.all([getMind(), getBoardroom(), agentChat('oskin')])
  })
  expect(mind.agents).toHaveLength(8)
  expect(mind.agents[0]?.mind?.title).toBe('Kiln runs best on Tuesdays and Fridays')
  expect(boardroom).toMatchObject({ ok: true, coreRoot: app.core })
  expect(chat).toMatchObject({ ok: true, name: 'Oskin', cwd: join(app.core, 'agents/oskin') })
})

test('a page installs a skill that came with the app, and reads its source', async () => {
  const { skill, source, content } = await app.page.evaluate(async () => {
    const os = window.kelvoOS
    const { skills } = await os.listAgentSkills('lumo')
    const installed = await os.installAgentSkill('lumo', skills[0]!.id)
    const source = await os.openAgentSkillSource('lumo', skills[0]!.id)
    // The path comes from the answer before, so this also shows that a page may read the file it
    // was pointed to.
    const { content } = await os.readFile(source.ok ? source.path : '')
    return { skill: installed.ok && installed.skill, source, content }
  })
  expect(skill).toMatchObject({ id: 'caption-writer', installed: true })
  expect(source).toMatchObject({ ok: true, readOnly: true })
  expect(content).toContain('name: caption-writer')
})

test('a page hears what an agent says while it sets a folder up', async () => {
  const heard = await app.page.evaluate(
    (core) =>
      new Promise<string[]>((resolve) => {
        const news: string[] = []
        // Listening starts before the launch, so that the first line is not missed. Raw events are
        // noted by their text and others by their kind, and `done` completes the list.
        window.kelvoOS.onSetupActivity((event) => {
          news.push(event.kind === 'raw' ? event.line : event.kind)
          if (event.kind === 'done') resolve(news)
        })
        void window.kelvoOS.launchSetupStream(core)
      }),
    app.core,
  )
  // Nobody answers the script here, so its `read` gets nothing and the line ends after the colon.
  expect(heard).toEqual(['A brief of 4 characters', 'Heard:', 'done'])
})
