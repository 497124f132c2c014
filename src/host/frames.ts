import type { DevTools, Session } from './devtools.ts'
import { WORLD_NAME, watchDocument } from './document-watch.ts'
import { FRAME_BINDING_NAME } from './wire.ts'

/** A crashed frame is loaded again, unless it crashed twice within this time. */
const CRASH_LOOP_MS = 30_000

export interface FrameRules {
  devTools: DevTools
  /** Runs in each frame, apart from its document's own scripts. */
  script: string
  guard(frame: Session): Promise<void>
}

/**
 * A frame of another origin has a process of its own, and with it a session apart from its page's.
 * Each waits until it is guarded like the page; so do the frames within it.
 */
export async function watchFrames(parent: Session, rules: FrameRules): Promise<void> {
  const lastCrashes = new Map<string, number>()
  parent.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const { targetId } = targetInfo
    const frame = rules.devTools.session(sessionId)
    const onElement = (code: string, ...values: string[]) =>
      callOnElement(parent, targetId, code, ...values).catch(() => {
        // The frame was taken out of the page meanwhile.
      })
    frame.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === FRAME_BINDING_NAME) onElement(REPEAT_PRESS, payload)
    })
    frame.on('Inspector.targetCrashed', () => {
      const isLoop = performance.now() - (lastCrashes.get(targetId) ?? -Infinity) < CRASH_LOOP_MS
      lastCrashes.set(targetId, performance.now())
      if (!isLoop) onElement('function() { this.src = this.src }')
    })
    Promise.all([
      rules.guard(frame),
      watchFrames(frame, rules),
      frame.send('Page.enable'),
      frame.send('Runtime.enable'),
      watchDocument(frame, () => {}),
      frame.send('Runtime.addBinding', {
        name: FRAME_BINDING_NAME,
        executionContextName: WORLD_NAME,
      }),
      frame.send('Page.addScriptToEvaluateOnNewDocument', {
        source: rules.script,
        worldName: WORLD_NAME,
      }),
      frame.send('Runtime.runIfWaitingForDebugger'),
    ]).catch(() => {
      // The frame was taken out of the page before it was ready.
    })
  })
  parent.on('Target.detachedFromTarget', ({ sessionId }) => rules.devTools.endSession(sessionId))
  await parent.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'iframe' }],
  })
}

/** Repeats a click or a key press in a frame as an event on the frame's element, for the page. */
const REPEAT_PRESS = `function(press) {
  const [type, details] = JSON.parse(press)
  const Event = type === 'keydown' ? KeyboardEvent : PointerEvent
  this.dispatchEvent(new Event(type, { ...details, bubbles: true, cancelable: true, composed: true }))
}`

/** Runs a function in the page on the element of one of its frames. */
async function callOnElement(
  parent: Session,
  frameId: string,
  functionDeclaration: string,
  ...values: string[]
): Promise<void> {
  const { backendNodeId } = await parent.send('DOM.getFrameOwner', { frameId })
  const { object } = await parent.send('DOM.resolveNode', { backendNodeId })
  const objectId = object.objectId!
  await parent.send('Runtime.callFunctionOn', {
    objectId,
    functionDeclaration,
    arguments: values.map((value) => ({ value })),
    silent: true,
  })
  await parent.send('Runtime.releaseObject', { objectId })
}
