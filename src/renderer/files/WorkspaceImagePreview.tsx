import { useRef, useState } from 'react'
import type { ImageFileRead } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { Button } from '../widgets/Button.tsx'
import { CopyContentButton } from '../widgets/CopyContentButton.tsx'
import { formatByteSize } from '../widgets/formatters.ts'
import { ErrorNote } from '../widgets/Note.tsx'
import styles from './FileFaces.module.css'
import { FileHeader } from './FileHeader.tsx'

interface WorkspaceImagePreviewProps {
  image: ImageFileRead
  /** Why the image isn't what the file holds, as when that is gone or damaged. */
  error: string | null
  onClose: () => void
  /** A failure is shown above the image. */
  onOpenExternal?: () => Promise<void>
}

export function WorkspaceImagePreview({
  image,
  error,
  onClose,
  onOpenExternal,
}: WorkspaceImagePreviewProps) {
  const picture = useRef<HTMLImageElement>(null)
  const [isOpening, setOpening] = useState(false)
  const [openingError, setOpeningError] = useState<string | null>(null)

  async function openExternally(): Promise<void> {
    setOpening(true)
    setOpeningError(null)
    try {
      await onOpenExternal?.()
    } catch (failure) {
      setOpeningError(errorMessage(failure))
    } finally {
      setOpening(false)
    }
  }

  return (
    <div className={styles.pane}>
      <FileHeader
        file={image}
        status={`${image.mime} · ${formatByteSize(image.size)}`}
        onClose={onClose}
      >
        <CopyContentButton
          tooltip="Copy the image to the clipboard (current frame, as PNG)"
          disabled={isOpening}
          onCopy={() => copyAsPng(image.dataUrl, picture.current)}
        />
        {onOpenExternal && (
          <Button disabled={isOpening} onClick={() => void openExternally()}>
            {isOpening ? 'Opening' : 'Open Externally'}
          </Button>
        )}
      </FileHeader>
      {error && <ErrorNote message={error} />}
      {openingError && <ErrorNote message={openingError} />}
      <div className={styles.picture}>
        <img ref={picture} src={image.dataUrl} alt={image.name} draggable={false} />
      </div>
    </div>
  )
}

async function copyAsPng(dataUrl: string, shown: HTMLImageElement | null): Promise<void> {
  const image = new Image()
  image.src = dataUrl
  await image.decode()
  // An SVG image without a size of its own is copied at the size it is shown at.
  const width = image.naturalWidth || shown?.width || 0
  const height = image.naturalHeight || shown?.height || 0
  if (!width || !height) throw new Error('image has no drawable pixels')
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) throw new Error('canvas unavailable')
  context.drawImage(image, 0, 0, width, height)
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!png) throw new Error('could not encode image')
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
}
