/** For the calendar and the lists of tasks. */
export const GENERAL_TOKEN = 'google-tasks-token.json'

/** Where each looks for its token, the first that is there. */
export const TOKEN_FILES = {
  calendar: ['dovan-google-calendar-token.json', 'google-calendar-token.json', GENERAL_TOKEN],
  tasks: [GENERAL_TOKEN],
} as const
