import type { ReactNode } from 'react'
import { visibleSigns } from '../../shared/visible-signs.ts'
import { CopyContentButton } from './CopyContentButton.tsx'
import { Note } from './Note.tsx'

interface DamagedNoteProps {
  /** Where the damaged file is. */
  file: string
  /** What is missing because of it, and how to get it back. */
  children: ReactNode
}

export function DamagedNote({ file, children }: DamagedNoteProps) {
  return (
    <Note
      tone="warning"
      action={
        <CopyContentButton
          look="plain"
          label="Copy path"
          tooltip="Copy the path of the damaged file"
          onCopy={() => navigator.clipboard.writeText(file)}
        />
      }
    >
      {children} The damaged file is kept as <code>{visibleSigns(file)}</code>.
    </Note>
  )
}
