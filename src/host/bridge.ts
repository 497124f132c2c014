import type { Session } from './devtools.ts'
import { bindingName, type FromPage, receiverEvent, type ToPage, unpackArguments } from './wire.ts'

/** A page that reads nothing holds up to this much back; then it counts as lost. */
const maxBacklog = 256 * 1024 * 1024
/** More unread text than this only makes the page's replies wait behind it. */
const maxUnread = 4 * 1024 * 1024
const batchSize = 64 * 1024

export interface BridgeEvents {
  /** Asked for each new document: a blob's, say, has the shell's origin without being the shell. */
  isListening(): boolean
  request(channel: string, args: unknown[]): Promise<unknown>
  message(channel: string, args: unknown[]): void
  filePath(path: string): void
  overflow(): void
}

export interface Bridge {
  push(channel: string, payload: unknown): void
  /** Whatever the current document still waits for is forgotten. */
  forgetDocument(): void
}

/** One load of the page. Replies meant for an earlier load never reach a later one. */
interface Document {
  contextId: number
  receiver?: string
  backlog: string[]
  backlogSize: number
  unread: number
  isFlushing: boolean
}

export function createBridge(
  session: Session,
  mainFrameId: string,
  shellOrigin: string,
  events: BridgeEvents,
): Bridge {
  let current: Document | undefined

  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { frameId, isDefault } = context.auxData ?? {}
    if (!isDefault || frameId !== mainFrameId || context.origin !== shellOrigin) return
    if (!events.isListening()) return
    current = {
      contextId: context.id,
      backlog: [],
      backlogSize: 0,
      unread: 0,
      isFlushing: false,
    }
  })

  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    // Frames within the page may hold the binding too. Only the main frame is listened to.
    if (name !== bindingName || executionContextId !== current?.contextId) return
    try {
      receive(current, JSON.parse(payload) as FromPage)
    } catch (error) {
      console.warn('[orrelin-os] Dropped a message from a page:', error)
    }
  })

  let logged = 0
  session.on('Runtime.consoleAPICalled', () => {
    // Chromium keeps every logged object for its listeners, which a page open for weeks would feel.
    logged += 1
    if (logged % 100 === 0)
      session.send('Runtime.releaseObjectGroup', { objectGroup: 'console' }).catch(() => {})
  })

  function receive(document: Document, message: FromPage) {
    if (message[0] === 'ready') void findReceiver(document)
    else if (message[0] === 'message') {
      const [, ...parts] = message
      const { channel, args } = unpackArguments(parts)
      events.message(channel, args)
    } else if (message[0] === 'request') {
      const [, id, ...parts] = message
      const { channel, args } = unpackArguments(parts)
      reply(document, id, async () => events.request(channel, args))
    } else if (message[0] === 'file') {
      const [, id] = message
      reply(document, id, () => readFilePath(document, id))
    }
  }

  async function reply(document: Document, id: number, work: () => Promise<unknown>) {
    try {
      const value = await work()
      post(document, value === undefined ? ['result', id] : ['result', id, value])
    } catch (error) {
      post(document, ['failure', id, error instanceof Error ? error.message : String(error)])
    }
  }

  async function findReceiver(document: Document) {
    const { result } = await session
      .send('Runtime.evaluate', {
        expression: `getEventListeners(window)['${receiverEvent}'][0].listener`,
        includeCommandLineAPI: true,
        contextId: document.contextId,
        objectGroup: 'host',
      })
      .catch(() => ({ result: undefined }))
    document.receiver = result?.objectId
    flush(document)
  }

  /** The page can't choose the path: Chromium knows it from the drop, the paste or the file box. */
  async function readFilePath(document: Document, id: number): Promise<string> {
    if (!document.receiver) return ''
    const { result } = await session.send('Runtime.callFunctionOn', {
      objectId: document.receiver,
      functionDeclaration: `function(){return this(${Number(id)})}`,
    })
    if (!result.objectId) return ''
    const { objectId } = result
    const { path } = await session.send('DOM.getFileInfo', { objectId })
    session.send('Runtime.releaseObject', { objectId }).catch(() => {})
    if (path) events.filePath(path)
    return path
  }

  function post(document: Document, message: ToPage) {
    if (document !== current) return
    const text = JSON.stringify(message)
    document.backlog.push(text)
    document.backlogSize += text.length
    if (document.backlogSize > maxBacklog) {
      current = undefined
      events.overflow()
    } else if (!document.isFlushing) {
      document.isFlushing = true
      // What one turn of the event loop sends travels together.
      queueMicrotask(() => {
        document.isFlushing = false
        flush(document)
      })
    }
  }

  function flush(document: Document) {
    if (!document.receiver || document !== current) return
    let sent = 0
    while (sent < document.backlog.length && document.unread < maxUnread) {
      const first = sent
      let size = 0
      while (sent < document.backlog.length && size < batchSize)
        size += document.backlog[sent++]!.length
      deliver(document, `[${document.backlog.slice(first, sent).join()}]`, size)
    }
    if (sent > 0) document.backlog.splice(0, sent)
  }

  function deliver(document: Document, messages: string, size: number) {
    document.backlogSize -= size
    document.unread += size
    // JSON is valid program text, except that this one key would set a prototype.
    const argument = messages.includes('"__proto__"') ? JSON.stringify(messages) : messages
    session
      .send('Runtime.callFunctionOn', {
        objectId: document.receiver!,
        functionDeclaration: `function(){this(${argument})}`,
        silent: true,
      })
      .then(
        () => {
          document.unread -= size
          if (document.backlog.length > 0) flush(document)
        },
        () => {
          // The document was replaced meanwhile, and with it everyone who waited.
        },
      )
  }

  return {
    push(channel, payload) {
      if (current)
        post(current, payload === undefined ? ['push', channel] : ['push', channel, payload])
    },
    forgetDocument() {
      current = undefined
    },
  }
}
