import { isTypeable, shellQuote } from '../../shared/terminals/typed-text.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { imageReference, isImageAttachment } from './path-text.ts'

interface ImageTarget {
  /** The pane drives a live session. */
  isLive(): boolean
  /** Reaches the session like a paste of the operator's. */
  paste(text: string): void
  send(data: string): void
  focus(): void
  onStatus(text: string): void
  onDropOffer(offered: boolean): void
}

/** Tells the program to read the clipboard itself, as coding agents do. */
const CTRL_V = '\x16'

/** Images that are pasted or dropped reach the program as paths, since a terminal carries text. */
export function acceptImages(host: HTMLElement, target: ImageTarget): void {
  function typePath(path: string): void {
    if (!isTypeable(path)) throw new Error('Not typed: the name holds control characters')
    target.paste(shellQuote(path))
    target.send(' ')
    target.focus()
  }

  async function insert(images: File[], paths: string[]): Promise<void> {
    for (const [index, image] of images.entries()) {
      const path = paths[index] || (await saveImage(image))
      if (!target.isLive()) return
      typePath(path)
      target.onStatus(paths[index] ? 'Inserted image path' : 'Saved screenshot and inserted path')
    }
  }

  function reportFailure(error: unknown): void {
    target.onStatus(errorMessage(error))
  }

  async function pasteImages(images: File[], hasText: boolean): Promise<void> {
    const paths = await Promise.all(images.map(kelvoOS.droppedFilePath))
    if (!hasText && !paths.some(Boolean)) target.send(CTRL_V)
    else await insert(images, paths)
  }

  async function dropImages(images: File[], reference: string): Promise<void> {
    await insert(images, await Promise.all(images.map(kelvoOS.droppedFilePath)))
    if (images.length > 0 || !reference) return
    typePath(reference)
    target.onStatus('Inserted image reference')
  }

  host.addEventListener(
    'paste',
    (event) => {
      const clipboard = event.clipboardData
      if (!clipboard || !target.isLive()) return
      const images = [...clipboard.files].filter(isImageAttachment)
      const text = clipboard.getData('text/plain')
      if (images.length === 0 && !text) return
      event.preventDefault()
      event.stopPropagation()
      target.focus()
      if (images.length > 0) pasteImages(images, text !== '').catch(reportFailure)
      else target.paste(text)
    },
    { capture: true },
  )

  host.addEventListener('dragover', (event) => {
    if (!event.dataTransfer || !target.isLive() || !dragCarriesImage(event.dataTransfer)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = pickDropEffect(event.dataTransfer.effectAllowed)
    target.onDropOffer(true)
  })
  host.addEventListener('dragleave', (event) => {
    if (!host.contains(event.relatedTarget as Node | null)) target.onDropOffer(false)
  })
  host.addEventListener('drop', (event) => {
    target.onDropOffer(false)
    if (!event.dataTransfer || !target.isLive()) return
    const images = collectDroppedImageFiles(event.dataTransfer)
    const reference = droppedImageReference(event.dataTransfer)
    if (images.length === 0 && !reference) return
    event.preventDefault()
    target.focus()
    dropImages(images, reference).catch(reportFailure)
  })
}

async function saveImage(file: File): Promise<string> {
  const saved = await kelvoOS.terminalSaveAttachment({
    name: file.name || 'clipboard-screenshot.png',
    type: file.type || 'image/png',
    data: [...new Uint8Array(await file.arrayBuffer())],
  })
  if (!saved.ok) throw new Error(saved.error || 'Could not save screenshot')
  return saved.path
}

/** Takes any file for an image: during a drag, files can't be read yet, and texts not everywhere. */
function dragCarriesImage(transfer: DataTransfer): boolean {
  return transfer.types.includes('Files') || droppedImageReference(transfer) !== ''
}

function droppedImageReference(transfer: DataTransfer): string {
  return imageReference(transfer.getData('text/uri-list'), transfer.getData('text/plain'))
}

function collectDroppedImageFiles(transfer: DataTransfer): File[] {
  return [...transfer.files].filter(isImageAttachment)
}

function pickDropEffect(allowed: string): 'copy' | 'link' | 'move' {
  const effects = allowed.toLowerCase()
  if (/^$|all|uninitialized|copy/.test(effects)) return 'copy'
  return effects.includes('link') ? 'link' : effects.includes('move') ? 'move' : 'copy'
}
