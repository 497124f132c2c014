/** Without a client of the operator's own, Google lets nobody in. */
export interface MissingGoogleClient {
  /** Where its file belongs. */
  file: string
  /** Something is there, but it names no client for mail with its secret. */
  exists: boolean
}

/** What connects mail and calendar. */
export interface GoogleSetup {
  /** To be run in a terminal. It needs the client. */
  setupCommand: string
  missingClient?: MissingGoogleClient
}
