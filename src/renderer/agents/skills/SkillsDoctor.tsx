import { useEffect, useRef, useState } from 'react'
import { type CommandRunResult, NOTHING_TO_RUN } from '../../../shared/operations/types.ts'
import { errorMessage } from '../../../shared/values.ts'
import { kelvoOS } from '../../bridge.ts'
import styles from './SkillGovernancePage.module.css'

type DoctorResult = Pick<CommandRunResult, 'ok' | 'exitStatus' | 'preview'>

export function useSkillsDoctor() {
  const [isRunning, setIsRunning] = useState(false)
  const [result, setResult] = useState<DoctorResult | null>(null)

  async function run(): Promise<void> {
    setIsRunning(true)
    setResult(null)
    const answer = await kelvoOS
      .runCommand('skillsDoctor')
      .catch((error) => ({ ok: false, exitStatus: 1, preview: errorMessage(error) }))
    setResult(answer)
    setIsRunning(false)
  }

  return { isRunning, result, run }
}

export function SkillsDoctor({ result }: { result: DoctorResult | null }) {
  return result && <Output {...result} />
}

function Output({ ok, exitStatus, preview }: DoctorResult) {
  const output = useRef<HTMLElement>(null)
  // The table above it may fill more than the screen.
  useEffect(() => output.current!.scrollIntoView({ block: 'nearest' }), [])
  return (
    <section ref={output} aria-label="Doctor output" className={styles.doctor}>
      <h2>{ok ? 'Doctor passed' : describeFailure(exitStatus)}</h2>
      <pre>{preview || '(no output)'}</pre>
    </section>
  )
}

function describeFailure(exitStatus: number): string {
  if (exitStatus === NOTHING_TO_RUN) return 'This Core has no doctor'
  return `Doctor reported problems (exit ${exitStatus})`
}
