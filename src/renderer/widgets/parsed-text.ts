export interface MarkdownText {
  text: string
  /** The blocks already shown of a text that grows. Without them, the whole text becomes one block. */
  shown?: readonly string[]
}

export interface ParsedText {
  /** How many of the shown blocks stay, from the first on. */
  kept: number
  /** The new blocks behind those that stay. */
  blocks: readonly { text: string; html: string }[]
}

/** The attribute with an image's address: the image has no `src` until the page may show it. */
export const IMAGE_SOURCE = 'data-source'
