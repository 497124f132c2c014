/** The page's end of the bridge, as the injected script sees it. The page itself never holds it. */
export interface PageTransport {
  /** Rejects with an Error that carries the handler's message. */
  request(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  listen(channel: string, listener: (payload: unknown) => void): () => void
  /** The empty text when no file stands behind the object. */
  filePath(file: unknown): Promise<string>
}
