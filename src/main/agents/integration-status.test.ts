import { expect, test } from 'vitest'
import { temporaryFolder } from '../application/test-folder.ts'
import { detectIntegrationStatus } from './integration-status.ts'

test.each([
  [{}, false],
  [{ 'heyreach.json.enc': '' }, true],
  [{ '.env': "A=1\n HEYREACH_API_KEY = 'x' \r\n" }, true],
  [{ '.env': 'HEYREACH_API_KEY=""\nHEYREACH_API_KEY=x' }, false],
  [{ '.env': '#HEYREACH_API_KEY=x\nHEYREACH_API_KEY' }, false],
])('with the credentials %j the service is connected: %s', (files, heyreach) => {
  const folder = temporaryFolder(files as Record<string, string>)
  expect(detectIntegrationStatus(folder, [])).toEqual({ heyreach })
  expect(detectIntegrationStatus(folder, ['heyreach', 'gmail', 'constructor'])).toEqual({
    heyreach,
  })
})
