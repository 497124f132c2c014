import { FitAddon } from '@xterm/addon-fit'
import { SearchAddon } from '@xterm/addon-search'
import { SerializeAddon } from '@xterm/addon-serialize'
import { Unicode11Addon } from '@xterm/addon-unicode11'
import { WebglAddon } from '@xterm/addon-webgl'
import { type ITerminalOptions, type ITheme, Terminal } from '@xterm/xterm'
import '@xterm/xterm/css/xterm.css'
import { refuseEndlessSequences } from '../../shared/terminals/endless-sequences.ts'

const TERMINAL_SCROLLBACK_LINES = 10_000
const TERMINAL_SNAPSHOT_LINES = 2000

const OPTIONS: ITerminalOptions = {
  allowProposedApi: true,
  fontSize: 13,
  lineHeight: 1.2,
  scrollback: TERMINAL_SCROLLBACK_LINES,
  // The emulator would log each unknown sequence, of which binary files are full.
  logLevel: 'off',
}

/** The sixteen colours that programs choose from. */
const PALETTE: ITheme = {
  black: '#0a0b0c',
  red: '#ff5f7a',
  green: '#4fd18b',
  yellow: '#f7c84b',
  blue: '#4da3ff',
  magenta: '#c678ff',
  cyan: '#39d8ff',
  white: '#d9e2f1',
  brightBlack: '#697386',
  brightRed: '#ff7b95',
  brightGreen: '#6ee7a5',
  brightYellow: '#ffd866',
  brightBlue: '#74b9ff',
  brightMagenta: '#ff7ad9',
  brightCyan: '#6be6ff',
  brightWhite: '#f2e7ff',
}

const TERMINAL_SEARCH_DECORATIONS = {
  matchBackground: '#1f3350',
  matchBorder: '#4da3ff',
  matchOverviewRuler: '#4da3ff',
  activeMatchBackground: '#5a4a1f',
  activeMatchBorder: '#f7c84b',
  activeMatchColorOverviewRuler: '#f7c84b',
}

export type FindStep = 'here' | 'next' | 'previous'

/** The emulator paints on a canvas: it is told the page's colours and font instead of inheriting them. */
export function emulatorOptions(host: HTMLElement): ITerminalOptions {
  const style = getComputedStyle(host)
  const token = (name: string) => style.getPropertyValue(`--${name}`).trim()
  const theme = {
    ...PALETTE,
    background: token('surface-base'),
    foreground: token('text'),
    cursor: token('accent'),
    cursorAccent: token('surface-base'),
    selectionBackground: token('border-strong'),
  }
  return { ...OPTIONS, fontFamily: token('font-code'), theme }
}

export function createEmulator(host: HTMLElement, options: ITerminalOptions, useGpu: boolean) {
  const terminal = new Terminal({ ...emulatorOptions(host), ...options })
  const fitting = new FitAddon()
  const search = new SearchAddon()
  const serializer = new SerializeAddon()
  for (const addon of [fitting, search, serializer, new Unicode11Addon()]) terminal.loadAddon(addon)
  // Programs count two columns for an emoji; by default the emulator counts one, and lines drift.
  terminal.unicode.activeVersion = '11'
  refuseEndlessSequences(terminal.parser)
  terminal.buffer.onBufferChange(({ type }) => {
    if (type === 'alternate') trimScreen(terminal)
  })
  terminal.open(host)
  if (useGpu) loadGpuRenderer(terminal)

  return {
    terminal,

    /** Follows its element into another window, where the font must be loaded anew. */
    async adopt(): Promise<void> {
      terminal.open(host)
      const { fontFamily, fontSize } = terminal.options
      const fonts = host.ownerDocument.fonts
      if (fonts.check(`${fontSize}px ${fontFamily}`)) return
      await fonts.load(`${fontSize}px ${fontFamily}`)
      // Only a change makes the emulator measure its cells again.
      terminal.options.fontFamily = 'monospace'
      terminal.options.fontFamily = fontFamily
    },

    fit(): void {
      const buffer = terminal.buffer.active
      const follows = buffer.viewportY >= buffer.baseY
      fitting.fit()
      if (follows) terminal.scrollToBottom()
    },

    find(query: string, step: FindStep): void {
      if (!query) search.clearDecorations()
      else if (step === 'previous') {
        search.findPrevious(query, { decorations: TERMINAL_SEARCH_DECORATIONS })
      } else {
        search.findNext(query, {
          decorations: TERMINAL_SEARCH_DECORATIONS,
          incremental: step === 'here',
        })
      }
    },

    /** The whole terminal as text, to go on in another emulator. */
    copy: () => serializer.serialize(),

    /** Modes and the alternate screen stay out: a fresh shell below must not inherit them. */
    scrollback: () =>
      serializer.serialize({
        scrollback: TERMINAL_SNAPSHOT_LINES,
        excludeModes: true,
        excludeAltBuffer: true,
      }),
  }
}

/**
 * In a terminal that was higher once, the alternate screen keeps lines that left it, with a bar to
 * scroll through them. The emulator counts its lines anew whenever this option changes.
 */
function trimScreen({ options }: Terminal): void {
  options.scrollback = TERMINAL_SCROLLBACK_LINES + 1
  options.scrollback = TERMINAL_SCROLLBACK_LINES
}

/** Without a graphics card the browser draws WebGL by itself, far slower than plain elements. */
function hasGpu(): boolean {
  const context = document.createElement('canvas').getContext('webgl2')
  if (!context) return false
  const names = context.getExtension('WEBGL_debug_renderer_info')
  const renderer = String(context.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER))
  context.getExtension('WEBGL_lose_context')?.loseContext()
  return !/swiftshader|llvmpipe|software|basic render/i.test(renderer)
}

/** Draws by WebGL. With many terminals open, Chromium takes that away, and the plain renderer draws. */
export function loadGpuRenderer(terminal: Terminal): void {
  if (!hasGpu()) return
  const renderer = new WebglAddon()
  try {
    renderer.onContextLoss(() => renderer.dispose())
    terminal.loadAddon(renderer)
  } catch {
    renderer.dispose()
  }
}
