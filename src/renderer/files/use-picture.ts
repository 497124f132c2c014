import { useContext, useEffect, useState } from 'react'
import { isGone } from '../../shared/failure.ts'
import type { ImageFileRead } from '../../shared/files/types.ts'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { followPictures, readChanged } from './follow-file.ts'

/**
 * Reads a picture and, while it is seen, follows its changes on disk. One that is gone, or can't be
 * drawn because it is still being written, leaves the last one standing.
 */
export function usePicture(path: string, reloadToken: number | undefined) {
  const [image, setImage] = useState<ImageFileRead | null>(null)
  const [error, setError] = useState<string | null>(null)
  const isSeen = useContext(PanelSeenContext)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new token asks for a new read.
  useEffect(() => {
    if (!isSeen) return
    let isCurrent = true
    let realPath = path
    async function read(): Promise<void> {
      try {
        const read = await readChanged(() => kelvoOS.readImageFile(path))
        const isDrawable = await canDraw(read)
        if (!isCurrent) return
        realPath = read.path
        setImage((last) => (isDrawable ? read : (last ?? read)))
        setError(isDrawable ? null : 'This image is damaged or in a form that can’t be shown here.')
      } catch (failure) {
        if (!isCurrent) return
        setError(isGone(failure) ? 'This image is no longer on disk.' : errorMessage(failure))
      }
    }
    const stopFollowing = followPictures(() => [realPath], read)
    return () => {
      isCurrent = false
      stopFollowing()
    }
  }, [path, reloadToken, isSeen])

  return { image, error }
}

/** Waits for the image's events: they come even if the page is hidden and a torn-out tab shows it. */
function canDraw({ dataUrl }: ImageFileRead): Promise<boolean> {
  return new Promise((resolve) => {
    const image = new Image()
    image.onload = () => resolve(true)
    image.onerror = () => resolve(false)
    image.src = dataUrl
  })
}
