/** The operator's own OAuth client is missing or unfit: without one, Google lets nobody in. */
export interface MissingGoogleClient {
  /** Where the client's file belongs. */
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
