/**
 * The page's end of the bridge, as the injected script sees it. The page itself never holds it. What
 * it sends in leaving (`pagehide`) still arrives, also on a reload and at quit, and the app waits some
 * seconds for the answers before it ends.
 */
export interface PageTransport {
  /** Rejects with an Error that carries the message of the handler's, and its `kind` if it has one. */
  request(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  listen(channel: string, listener: (payload: unknown) => void): () => void
  /** The empty text when no file stands behind the object. */
  filePath(file: unknown): Promise<string>
}
