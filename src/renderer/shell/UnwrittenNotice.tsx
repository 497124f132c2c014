import { useEffect, useState } from 'react'
import { kelvoOS } from '../bridge.ts'
import { classNames } from '../widgets/class-names.ts'
import styles from './WorkbenchWindow.module.css'

/** Warns that chats and choices can't be saved: they seem fine, but are lost if the app quits. */
export function UnwrittenNotice() {
  const [problem, setProblem] = useState<string | null>(null)
  useEffect(() => kelvoOS.onPageStateProblem(setProblem), [])
  if (problem === null) return null
  return (
    <div role="alert" className={classNames(styles.banner, styles.warning)}>
      <span>
        <strong>Your latest chats and choices aren’t saved yet:</strong> {problem}. Orrelin OS keeps
        trying; they are lost if it quits before.
      </span>
    </div>
  )
}
