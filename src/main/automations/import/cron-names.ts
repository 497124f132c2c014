import { numberWeekdays } from '../../../shared/schedules/classify.ts'

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ')

/** Cron files may name months and weekdays, as in "0 7 * jan mon-fri"; schedules here are numbers. */
export function numberCronDays(cron: string): string {
  const [minute, hour, day, month = '', weekday = ''] = cron.split(' ')
  const months = month.replace(/[a-z]+/gi, (word) => {
    const index = MONTHS.indexOf(word.toLowerCase())
    return index < 0 ? word : String(index + 1)
  })
  return [minute, hour, day, months, numberWeekdays(weekday)].join(' ')
}
