import { useRef } from 'react'
import { type DrawnBlock, drawMarkdown } from './draw-markdown.ts'
import { LongText } from './LongText.tsx'
import styles from './Markdown.module.css'
import { useMarkdown } from './use-markdown.ts'

/** Markdown that somebody else wrote, to be read only. It may grow as fast as an agent writes. */
export function Markdown({ text }: { text: string }) {
  const element = useRef<HTMLDivElement>(null)
  const drawn = useRef<readonly DrawnBlock[]>([])
  const isPlain = useMarkdown(text, {
    show: (parsed) => {
      drawn.current = drawMarkdown(element.current!, parsed, drawn.current)
    },
    shownBlocks: () => drawn.current.map((block) => block.text),
  })
  return (
    <>
      <div ref={element} hidden={isPlain} className={styles.text} />
      {isPlain && <LongText label="Text as written" text={text} />}
    </>
  )
}
