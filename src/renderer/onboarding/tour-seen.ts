import { readStored, writeStored } from '../widgets/page-storage.ts'

const WELCOME_TOUR_SEEN_KEY = 'orrelin-os.welcome-tour-seen.v2'

export function hasSeenWelcomeTour(): boolean {
  return readStored(WELCOME_TOUR_SEEN_KEY) === '1'
}

export function markWelcomeTourSeen(): void {
  writeStored(WELCOME_TOUR_SEEN_KEY, '1')
}
