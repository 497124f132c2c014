import { expect, test } from 'vitest'
import { parseAutomations } from './registry-table.ts'

test('reads the tables that name jobs and their schedules', () => {
  const registry = `
| Ignored | before any header |

| Job | Schedule (PT) | Owner | Description |
|:--|--:|---|---|
| **[Digest](docs/digest.md)** | \`0 7 * * *\` | Oskin | Runs \`digest.sh\` |

Prose ends no table.
| Sync job | 07:00 daily | Truvo | Keeps the schedule in step |
| | 08:00 daily | | a row without a name |
| Later |
| Automation | Schedule |
| --- | --- |
| Backup | manual |
## Retired
| Old digest | 07:00 daily | | |
`
  expect(parseAutomations(registry)).toEqual([
    { name: 'Digest', schedule: '`0 7 * * *`', agent: 'Oskin', purpose: 'Runs digest.sh' },
    {
      name: 'Sync job',
      schedule: '07:00 daily',
      agent: 'Truvo',
      purpose: 'Keeps the schedule in step',
    },
    { name: 'Later', schedule: '', agent: '', purpose: '' },
    { name: 'Backup', schedule: 'manual', agent: '', purpose: '' },
  ])
  expect(parseAutomations(null)).toEqual([])
})
