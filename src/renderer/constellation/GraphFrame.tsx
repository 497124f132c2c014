import { useCallback, useEffect, useRef, useState } from 'react'
import { frameAddress } from '../../shared/constellation/document-url.ts'
import { readDocumentMessage, type ShortcutKey } from '../../shared/constellation/messages.ts'
import { useWorkbench } from '../workbench/dock-context.ts'
import { useConstellation } from './constellation-context.ts'
import styles from './GraphFrame.module.css'

interface GraphFramesProps {
  url: string
  active: boolean
  onShortcut: (key: ShortcutKey) => void
}

/** The former graph stays until the next one has been drawn. */
export function GraphFrames({ url, ...props }: GraphFramesProps) {
  const [drawnUrl, setDrawnUrl] = useState(url)
  const urls = drawnUrl === url ? [url] : [drawnUrl, url]
  return urls.map((each) => (
    <GraphFrame
      key={each}
      {...props}
      url={each}
      isCovered={each !== drawnUrl}
      onDrawn={() => setDrawnUrl(each)}
    />
  ))
}

interface GraphFrameProps extends GraphFramesProps {
  isCovered: boolean
  onDrawn: () => void
}

/** One graph document, in a frame that may run scripts and nothing else. */
function GraphFrame({ url, active, isCovered, onDrawn, onShortcut }: GraphFrameProps) {
  const constellation = useConstellation()
  const frame = useRef<HTMLIFrameElement>(null)
  const [address] = useState(() => frameAddress(url, constellation.placeInGraph()))
  /** How often the document was read. A frame that moves to another window reads it again. */
  const [reads, setReads] = useState(0)
  const { activityHidden, branchesHidden } = useWorkbench((state) => state.chromeSettings)
  const coreRoot = useWorkbench(({ snapshot }) => snapshot?.repo.root ?? '')
  const latest = useRef({ active, onShortcut, coreRoot })
  latest.current = { active, onShortcut, coreRoot }

  // A graph that still loads would hear no message, and may be replaced before it is drawn.
  useEffect(
    () => (isCovered ? undefined : constellation.setFrame(frame.current!)),
    [constellation, isCovered],
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: each document has to be told.
  useEffect(() => {
    constellation.post({ type: 'setChrome', target: 'activity', visible: !activityHidden })
    constellation.post({ type: 'setChrome', target: 'branches', visible: !branchesHidden })
    constellation.post({ type: 'setPaused', paused: !active })
  }, [constellation, reads, activityHidden, branchesHidden, active])

  const onMessage = useCallback(
    ({ source, data }: MessageEvent) => {
      const element = frame.current
      const message = source === element?.contentWindow ? readDocumentMessage(data) : null
      if (!message || !element) return
      if (message.type === 'placeChanged') constellation.keepPlace(message.place)
      else if (message.type !== 'shortcut') {
        constellation.handleMessage(message, latest.current.coreRoot)
        // The graph has no use for keys; the screen around it has, Escape among them.
        if (message.type === 'nodeSelected') {
          element.parentElement?.focus({ preventScroll: true, focusVisible: false })
        }
      } else if (latest.current.active || element.ownerDocument.activeElement === element) {
        latest.current.onShortcut(message.key)
      }
    },
    [constellation],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: the document speaks to the window that it was read in.
  useEffect(() => {
    const owner = frame.current!.ownerDocument.defaultView
    owner?.addEventListener('message', onMessage)
    return () => owner?.removeEventListener('message', onMessage)
  }, [onMessage, reads])

  return (
    <iframe
      ref={frame}
      title="Orrelin Constellation"
      sandbox="allow-scripts"
      src={address}
      className={styles.frame}
      data-covered={isCovered}
      onLoad={({ currentTarget }) => {
        if (reads > 0) constellation.frameReloaded()
        // If the former graph had the focus, the next one takes it over.
        if (currentTarget.ownerDocument.activeElement?.matches('iframe')) currentTarget.focus()
        setReads(reads + 1)
        onDrawn()
      }}
    />
  )
}
