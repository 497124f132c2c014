import { SCHEDULE_FORMATS, type ScheduleMode } from '../../../shared/schedules/picker.ts'
import { Button } from '../../widgets/Button.tsx'
import styles from './AutomationsScheduleCheatsheet.module.css'

/** A table of the schedule formats. With `onUse`, each has a button that begins a job with it. */
export function AutomationsScheduleCheatsheet({ onUse }: { onUse?: (mode: ScheduleMode) => void }) {
  return (
    <table className={styles.formats}>
      <thead>
        <tr>
          <th>Format</th>
          <th>Example</th>
          <th>Meaning</th>
          {onUse && <th aria-label="Compose" />}
        </tr>
      </thead>
      <tbody>
        {SCHEDULE_FORMATS.map(({ pattern, example, meaning, mode }) => (
          <tr key={pattern}>
            <td>{pattern}</td>
            <td>
              <code>{example}</code>
            </td>
            <td>{meaning}</td>
            {onUse && (
              <td>
                <Button
                  look="quiet"
                  aria-label={`Use: Compose with the ${pattern} format`}
                  title={`Open the composer with the ${pattern} schedule preselected`}
                  onClick={() => onUse(mode)}
                >
                  Use
                </Button>
              </td>
            )}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
