import { expect, test } from 'vitest'
import {
  isAllowedPopoutUrl,
  isAllowedRendererNavigation,
  privateUrl,
  shellAt,
} from './shell-urls.ts'

const packaged = shellAt()
const development = shellAt('http://127.0.0.1:5173/')

test.each([
  ['https://orrelin-os.localhost/index.html', true, false],
  ['https://orrelin-os.localhost/index.html?a=1#b', true, false],
  ['https://orrelin-os.localhost/other.html', false, false],
  ['http://orrelin-os.localhost/index.html', false, false],
  ['https://orrelin-os.localhost.example.com/index.html', false, false],
  ['https://orrelin-os.localhost@example.com/index.html', false, false],
  ['', true, true],
  ['about:blank', true, true],
  ['not a url', false, false],
  ['http://127.0.0.1:5173/anything', false, true],
  ['http://127.0.0.1:5174/', false, false],
  ['blob:http://127.0.0.1:5173/5c1e', false, false],
  ['blob:https://orrelin-os.localhost/5c1e', false, false],
  ['file:///index.html', false, false],
])('navigation to %j: packaged %s, development %s', (url, whenPackaged, inDevelopment) => {
  expect(isAllowedRendererNavigation(packaged, url)).toBe(whenPackaged)
  expect(isAllowedRendererNavigation(development, url)).toBe(inDevelopment)
})

test.each([
  ['https://orrelin-os.localhost/popout.html?group=1', true],
  ['https://orrelin-os.localhost/sub/popout.html', false],
  ['https://orrelin-os.localhost/popout.html.evil', false],
  ['https://orrelin-os.localhost/not-popout.html', false],
  ['https://example.com/popout.html', false],
  ['about:blank', false],
])('popout %j: %s', (url, isAllowed) => {
  expect(isAllowedPopoutUrl(packaged, url)).toBe(isAllowed)
})

test('a private address is found again behind its origin', () => {
  expect(
    privateUrl('https://graph.localhost/some-host/a%20b.html?x=1', ['other', 'graph']),
  ).toEqual({
    scheme: 'graph',
    url: 'graph://some-host/a%20b.html?x=1',
  })
  expect(privateUrl('https://graph.localhost.example.com/a', ['graph'])).toBeUndefined()
})
