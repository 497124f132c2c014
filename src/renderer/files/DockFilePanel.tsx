import { useEffect, useRef, useState } from 'react'
import { errorMessage } from '../../shared/values.ts'
import { kelvoOS } from '../bridge.ts'
import type { FilePanelParameters } from '../workbench/dock.ts'
import { useWorkbench } from '../workbench/dock-context.ts'
import { FileHandOff } from './FileHandOff.tsx'
import { fileDisplay } from './file-kinds.ts'
import { type FilePanelExtras, TextFilePanel } from './TextFilePanel.tsx'
import { usePicture } from './use-picture.ts'
import { WorkspaceImagePreview } from './WorkspaceImagePreview.tsx'

interface DockFilePanelProps extends FilePanelExtras {
  panelId: string
  parameters: FilePanelParameters
  active: boolean
  onClose: () => void
}

/** A file as a tab: as a picture, as text, or handed to the application it belongs to. */
export function DockFilePanel(props: DockFilePanelProps) {
  const coreRoot = useWorkbench(({ snapshot }) => snapshot?.repo.realRoot ?? '')
  switch (fileDisplay(props.parameters.name)) {
    case 'image':
      return <ImageFilePanel {...props} />
    case 'outside':
      return <OutsideFilePanel parameters={props.parameters} />
    case 'text':
      return <TextFilePanel {...props} coreRoot={coreRoot} />
  }
}

function ImageFilePanel({ parameters, onClose }: DockFilePanelProps) {
  const { image, error } = usePicture(parameters.path, parameters.reloadToken)
  if (!image) return <FileHandOff parameters={parameters} busy={!error} error={error} />
  return (
    <WorkspaceImagePreview
      image={image}
      error={error}
      onClose={onClose}
      onOpenExternal={async () => void (await kelvoOS.openPath(image.path))}
    />
  )
}

function OutsideFilePanel({ parameters }: Pick<DockFilePanelProps, 'parameters'>) {
  const { path, userOpened, reloadToken } = parameters
  const [error, setError] = useState<string | null>(null)
  /** The reload token of the last launch: a file that is only moved isn't launched once more. */
  const launched = useRef<number | null>(null)
  useEffect(() => {
    const launch = reloadToken ?? 0
    if (!userOpened || launched.current === launch) return
    launched.current = launch
    setError(null)
    kelvoOS.openPath(path).catch((failure) => setError(errorMessage(failure)))
  }, [path, userOpened, reloadToken])
  return <FileHandOff parameters={parameters} outside error={error} />
}
