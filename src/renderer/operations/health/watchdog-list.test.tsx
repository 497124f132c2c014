import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { WatchdogList } from './WatchdogList.tsx'

test.each([
  ['beside one that reports', { present: true }, true],
  ['beside one with a heartbeat alone', { heartbeat: '1', heartbeatMs: 1000 }, true],
  ['where none ever ran', {}, false],
])('a watchdog without files is missed %s', (_name, heard, isMissed) => {
  const silent = { status: null, heartbeat: null, heartbeatMs: null, mtimeMs: null, present: false }
  const feeds = [
    { name: 'memwatch', ...silent, ...heard },
    { name: 'codex-watch', ...silent },
  ]
  const list = renderToStaticMarkup(
    <WatchdogList report={{ now: 1000, feeds }} error={undefined} />,
  )
  expect(list.includes('codex-watch')).toBe(isMissed)
})
