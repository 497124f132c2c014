import { answerWithin } from './script-answer.ts'
import { runSync, syncThread } from './sync.ts'

/** `mail-sync [--full | --thread ID] [--json]` */
const place = process.argv.indexOf('--thread') + 1
answerWithin(120_000, () =>
  place > 0
    ? syncThread(process.argv[place] ?? '')
    : runSync({ full: process.argv.includes('--full') }),
)
