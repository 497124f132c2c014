import { expect, test } from 'vitest'
import { mergeSiteConfig, SITE_DEFAULTS } from './site-config.ts'

test('a site value counts when it has the kind of its default', () => {
  const clients = ['not', { a: 'card' }]
  expect(
    mergeSiteConfig({
      operatorName: 7,
      remoteHostHints: 'cloud',
      remoteRuntimeLabel: null,
      defaultClients: clients,
      workspaceRemotePrefix: '/srv',
      unknown: 'x',
    }),
  ).toEqual({ ...SITE_DEFAULTS, defaultClients: clients, workspaceRemotePrefix: '/srv' })
})
