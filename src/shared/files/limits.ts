/** In bytes: the largest text that opens in the app, and so the largest that it saves. */
export const TEXT_FILE_MAX = 900 * 1024

/** The newest files of one of the Core's own folders. */
export const ROOT_FILES_LISTED = 200

/** A search ends with that many. */
export const SEARCH_HITS = 160
