import type { RendererHardening } from '../../../shared/operations/types.ts'

interface FlagExpectation {
  label: string
  hardened: boolean
  /** What is said when the flag is true, and when it is false. */
  words: [on: string, off: string]
}

const RENDERER_FLAG_EXPECTATIONS = new Map<string, FlagExpectation>([
  ['nodeIntegration', { label: 'Node integration', hardened: false, words: ['on', 'off'] }],
  ['contextIsolation', { label: 'Context isolation', hardened: true, words: ['on', 'off'] }],
  ['sandbox', { label: 'Renderer sandbox', hardened: true, words: ['on', 'off'] }],
  ['webSecurity', { label: 'Web security', hardened: true, words: ['on', 'off'] }],
  [
    'externalNavigationBlocked',
    { label: 'External navigation', hardened: true, words: ['blocked', 'allowed'] },
  ],
  [
    'contentSecurityPolicy',
    { label: 'Content Security Policy', hardened: true, words: ['enforced', 'absent'] },
  ],
])

interface RendererFlag {
  label: string
  value: string
  isUnexpected: boolean
}

/** A flag that isn't known yet is told by its own name. */
export function describeRendererFlags(renderer: RendererHardening): RendererFlag[] {
  return Object.entries(renderer).map(([key, value]) => {
    const expected = RENDERER_FLAG_EXPECTATIONS.get(key)
    if (expected) {
      const { label, words, hardened } = expected
      return { label, value: words[value ? 0 : 1], isUnexpected: value !== hardened }
    }
    const words = key.replace(/[A-Z]/g, ' $&')
    const label = words.charAt(0).toUpperCase() + words.slice(1)
    return { label, value: String(value), isUnexpected: false }
  })
}
