/**
 * Why the team's database didn't do what was asked:
 * - `unset`: the team has none;
 * - `unfit`: it answers, and lacks tables that the app relies on;
 * - `refusal`: it won't have these values, however often it is asked;
 * - `outage`: it doesn't answer, and may again at any time.
 */
export type DatabaseFailure = 'unset' | 'unfit' | 'refusal' | 'outage'
