import {
  SCHEDULE_MODE_OPTIONS,
  type ScheduleComposer,
  WEEKDAY_SHORT_NAMES,
} from '../../../shared/schedules/picker.ts'
import { Select } from '../../widgets/Select.tsx'
import { ToggleGroup } from '../../widgets/ToggleGroup.tsx'
import styles from './SchedulePicker.module.css'

interface SchedulePickerProps {
  schedule: ScheduleComposer
  /** Shown in manual mode, which has no fields. */
  manualNote: string
  disabled: boolean
  onChange: (schedule: ScheduleComposer) => void
}

/** The schedule as fields instead of its written form. */
export function SchedulePicker({ schedule, manualNote, disabled, onChange }: SchedulePickerProps) {
  const { mode, time, day, minutes, cron } = schedule
  const change = (patch: Partial<ScheduleComposer>) => onChange({ ...schedule, ...patch })
  return (
    <div className={styles.picker}>
      <ToggleGroup
        label="Schedule"
        options={SCHEDULE_MODE_OPTIONS}
        chosen={mode}
        disabled={disabled}
        onChoose={(chosen) => change({ mode: chosen })}
      />
      {(mode === 'daily' || mode === 'weekly') && (
        <input
          type="time"
          aria-label="Time of day"
          value={time}
          disabled={disabled}
          onChange={(event) => change({ time: event.target.value || '07:00' })}
        />
      )}
      {mode === 'weekly' && (
        <Select
          label="Day of week"
          value={day}
          disabled={disabled}
          onChoose={(chosen) => change({ day: chosen })}
        >
          {WEEKDAY_SHORT_NAMES.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Select>
      )}
      {mode === 'interval' && (
        <span>
          every{' '}
          <input
            type="number"
            min={1}
            max={1440}
            aria-label="Interval in minutes"
            value={minutes}
            disabled={disabled}
            onChange={(event) => change({ minutes: event.target.value })}
          />{' '}
          minutes
        </span>
      )}
      {mode === 'cron' && (
        <input
          type="text"
          className={styles.cron}
          aria-label="Cron expression (minute hour day-of-month month day-of-week)"
          placeholder="30 7 * * 1"
          spellCheck={false}
          value={cron}
          disabled={disabled}
          onChange={(event) => change({ cron: event.target.value })}
        />
      )}
      {mode === 'manual' && <span>{manualNote}</span>}
    </div>
  )
}
