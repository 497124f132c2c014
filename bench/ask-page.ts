import WebSocket from 'ws'

/**
 * Runs a function in the page whose address ends so, as soon as that is there. A test driver would
 * add scripts of its own to a page that is still loading, and hold it up by a tenth of a second.
 */
export async function askPage<Answer>(
  port: number,
  addressEnd: string,
  question: () => Promise<Answer>,
): Promise<Answer> {
  for (;;) {
    try {
      const targets = (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as {
        url: string
        webSocketDebuggerUrl: string
      }[]
      const page = targets.find(({ url }) => url.endsWith(addressEnd))
      if (page) return await evaluate<Answer>(page.webSocketDebuggerUrl, `(${question})()`)
    } catch {
      // The page isn't there yet, or has just given way to the next document.
    }
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
}

function evaluate<Answer>(address: string, expression: string): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const socket = new WebSocket(address)
    const params = { expression, awaitPromise: true, returnByValue: true }
    socket.on('open', () =>
      socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params })),
    )
    socket.on('message', (data) => {
      socket.close()
      const { result, exceptionDetails } = JSON.parse(String(data)).result ?? {}
      if (result && !exceptionDetails) resolve(result.value)
      else reject(new Error(exceptionDetails?.text ?? 'The page went on to another document.'))
    })
    socket.on('error', reject)
    socket.on('close', () => reject(new Error('The page is gone.')))
  })
}
