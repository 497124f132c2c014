import { useEffect, useState } from 'react'
import type { CoreConnectionStatus } from '../../shared/application/core-connection.ts'
import { kelvoOS } from '../bridge.ts'
import styles from './Welcome.module.css'

export function Welcome() {
  const [core, setCore] = useState<CoreConnectionStatus | null>(null)
  useEffect(() => {
    kelvoOS.getCoreConnection().then(setCore)
  }, [])
  if (!core) return null
  return (
    <main className={styles.welcome}>
      <h1>Orrelin OS</h1>
      <p>{core.connected ? 'Connected Core' : 'Starter Core'}</p>
      <code>{core.coreRoot}</code>
    </main>
  )
}
