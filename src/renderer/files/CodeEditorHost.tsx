import { useEffect, useLayoutEffect, useRef } from 'react'
import { classNames } from '../widgets/class-names.ts'
import type { TextPlace } from '../workbench/dock.ts'
import { createCodeEditor } from './code-editor.ts'

interface CodeEditorHostProps {
  content: string
  fileName: string
  editable: boolean
  /** The content holds edits that nobody saved. */
  dirty: boolean
  /** The place in the text to scroll to. A new object scrolls there again. */
  place?: TextPlace
  inDialog?: boolean
  onChange?: (text: string) => void
  className?: string
}

/** Takes the focus when it becomes editable. */
export function CodeEditorHost(props: CodeEditorHostProps) {
  const { content, fileName, editable, dirty, place, className } = props
  const host = useRef<HTMLDivElement>(null)
  const editor = useRef<ReturnType<typeof createCodeEditor>>(null)
  const latest = useRef(props)
  latest.current = props

  useLayoutEffect(() => {
    const parent = host.current!
    const { content, inDialog } = latest.current
    const created = createCodeEditor(parent, content, (text) => latest.current.onChange?.(text), {
      inDialog,
    })
    editor.current = created
    // The editor's size changes whenever its tab is torn out or comes back.
    const observer = new ResizeObserver(created.followDocument)
    observer.observe(parent)
    return () => {
      observer.disconnect()
      created.destroy()
    }
  }, [])
  const wasDirty = useRef(dirty)
  useLayoutEffect(() => editor.current!.setContent(content, wasDirty.current), [content])
  useLayoutEffect(() => {
    wasDirty.current = dirty
  }, [dirty])
  // In a layout effect, so that the editor is never drawn without its accessible name.
  useLayoutEffect(() => {
    void editor.current!.setFileName(fileName)
  }, [fileName])
  useEffect(() => {
    editor.current!.setEditable(editable)
    if (editable) editor.current!.focus()
  }, [editable])
  useEffect(() => {
    if (place) editor.current!.showPlace(place)
  }, [place])

  return (
    <div
      ref={host}
      className={classNames(
        'code-mirror-host',
        editable ? 'is-editable' : 'is-readonly',
        className,
      )}
    />
  )
}
