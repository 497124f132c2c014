import { useEffect, useState } from 'react'
import type { DropProgress } from '../../shared/files/types.ts'
import { kelvoOS } from '../bridge.ts'
import { Toast } from '../workbench/Toasts.tsx'

/** Shown while something large is copied into a folder. */
export function DropProgressToast() {
  const [progress, setProgress] = useState<DropProgress | null>(null)
  const [isStopping, setStopping] = useState(false)
  useEffect(
    () =>
      kelvoOS.onDropProgress((told) => {
        setProgress(told)
        if (!told) setStopping(false)
      }),
    [],
  )
  if (!progress) return null
  if (isStopping) return <Toast>Stopping…</Toast>
  const stop = () => {
    setStopping(true)
    kelvoOS.stopDrop()
  }
  return (
    <Toast action={{ label: 'Stop', run: stop }}>
      Copying {progress.name}… {/* Screen readers would read out each new number. */}
      {progress.copied > 0 && (
        <span aria-hidden="true">{progress.copied.toLocaleString('en')} items so far</span>
      )}
    </Toast>
  )
}
