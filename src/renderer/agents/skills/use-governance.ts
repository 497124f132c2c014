import { useCallback, useEffect, useRef, useState } from 'react'
import type { SkillGovernanceReport } from '../../../shared/skills/governance.ts'
import { errorMessage } from '../../../shared/values.ts'
import { kelvoOS } from '../../bridge.ts'

interface Scan {
  report: SkillGovernanceReport | null
  error: string
  isLoading: boolean
  /** Milliseconds; 0 before the first scan. */
  scannedAt: number
}

/** Each scan reads every file of every skill: only the operator asks for another. */
export function useGovernance() {
  const [scan, setScan] = useState<Scan>({ report: null, error: '', isLoading: true, scannedAt: 0 })
  const isAsking = useRef(false)

  const refresh = useCallback(async () => {
    if (isAsking.current) return
    isAsking.current = true
    setScan((last) => ({ ...last, isLoading: true }))
    try {
      const report = await kelvoOS.skillGovernance()
      const error = report.ok ? '' : report.error || 'Skill governance unavailable'
      setScan({ report, error, isLoading: false, scannedAt: Date.now() })
    } catch (error) {
      setScan((last) => ({ ...last, error: errorMessage(error), isLoading: false }))
    }
    isAsking.current = false
  }, [])

  useEffect(() => void refresh(), [refresh])
  return { ...scan, refresh }
}
