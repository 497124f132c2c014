/** The token file that serves both the calendar and the task lists. */
export const GENERAL_TOKEN = 'google-tasks-token.json'

/** Where the calendar and the tasks look for their token. The first file that exists counts. */
export const TOKEN_FILES = {
  calendar: ['dovan-google-calendar-token.json', 'google-calendar-token.json', GENERAL_TOKEN],
  tasks: [GENERAL_TOKEN],
} as const
