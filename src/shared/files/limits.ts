/** In bytes: the largest text that opens in the app, and so the largest that it saves. */
export const TEXT_FILE_MAX = 900 * 1024

/** The newest files of one of the Core's own folders. */
export const ROOT_FILES_LISTED = 200

/** A search ends with that many. */
export const SEARCH_HITS = 160

/** One below a single folder, asked for as the node `folder:<path>`. */
export const FOLDER_SEARCH_HITS = 400
export const FOLDER_NODE = 'folder:'
