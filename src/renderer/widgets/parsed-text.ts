export interface MarkdownText {
  text: string
  /** Of a text that grows, the blocks that are shown. Without them it becomes a single one. */
  shown?: readonly string[]
}

export interface ParsedText {
  /** So many of the shown blocks stay. */
  kept: number
  /** What follows them. */
  blocks: readonly { text: string; html: string }[]
}

/** Where an image of the text comes from; the image has no source until the page may show it. */
export const IMAGE_SOURCE = 'data-source'
