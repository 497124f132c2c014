/** In bytes: the largest text that opens in the app, and so the largest that it saves. */
export const TEXT_FILE_MAX = 900 * 1024

/** How many files are listed of one of the Core's own folders: the newest. */
export const ROOT_FILES_LISTED = 200

/** A search by file name ends with this many hits. */
export const SEARCH_HITS = 160

/** Hits that end a search below a single folder, which is asked for as the node `folder:<path>`. */
export const FOLDER_SEARCH_HITS = 400
export const FOLDER_NODE = 'folder:'
