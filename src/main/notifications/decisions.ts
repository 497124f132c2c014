import { join } from 'node:path'
import {
  CORE_INBOX_ID,
  type NotificationAction,
  type NotificationResolution,
  type NotificationResolved,
  notificationActions,
} from '../../shared/notifications/types.ts'
import { isOpen } from '../../shared/runner/approvals.ts'
import { boundedText, record, text } from '../../shared/values.ts'
import { BUILTIN_ID } from '../../shared/workspaces/types.ts'
import type { AppendCommandLog } from '../application/command-log.ts'
import { requireCore } from '../application/core/resolve-core.ts'
import { isFolder } from '../application/storage/files.ts'
import { appendJsonLine } from '../application/storage/json-lines.ts'
import { withPlainFailure } from '../application/storage/plain-failure.ts'
import type { Workspaces } from '../workspaces/index.ts'
import { requireOwnFile } from '../workspaces/layer-folder.ts'
import { isInsideReal, OUTSIDE_ROOTS } from '../workspaces/path-boundary.ts'
import { coreInboxFolder, layerFeedFolder } from './feeds.ts'
import type { AskedPlace, AskedQuestion } from './list.ts'
import { rememberDecision } from './own-decisions.ts'

interface DecisionPlaces extends Pick<Workspaces, 'findWorkspace' | 'assertAllowedPath'> {
  CORE_ROOT: string
  /** Holds what was decided in this app, whichever folder it was in. */
  ownDecisionsFile: string
  appendCommandLog: AppendCommandLog
  findQuestion(place: AskedPlace): AskedQuestion | null | Promise<AskedQuestion | null>
}

/**
 * Writes down what the operator decided, beside the notification's feed. Nothing is sent or run:
 * whoever waits for the decision reads it there.
 */
export async function recordDecision(
  input: unknown,
  places: DecisionPlaces,
): Promise<NotificationResolved> {
  const given = record(input)
  const action = boundedText(given.action, 100, 'The action')
  if (!isAction(action)) throw new Error(`invalid action: ${action || '(none)'}`)
  const notificationId = boundedText(given.notificationId, 500, 'The notification id')
  if (!notificationId) throw new Error('missing notificationId')
  const workspaceId = text(given.workspaceId)
  const questionDigest = boundedText(given.questionDigest, 100, 'The question')
  const gate = boundedText(given.gate, 500, 'The gate')
  const note = text(given.note).slice(0, 1000)
  const resolution: NotificationResolution = {
    ts: new Date().toISOString(),
    notificationId,
    workspaceId,
    action,
    ...(gate && { gate }),
    decidedBy: 'human',
    ...(note && { note }),
    snoozeUntil: boundedText(given.snoozeUntil, 100, 'The time') || null,
    ...(questionDigest && { questionDigest }),
  }
  const place = { workspaceId, id: notificationId, words: questionDigest }
  const asked = await places.findQuestion(place)
  if (asked?.approval && !isOpen(asked.approval, { unknownWaits: true })) {
    return { ok: false, error: 'this request is decided already', approval: asked.approval }
  }
  const file = resolutionsFile(workspaceId, places)
  withPlainFailure(file, () => appendJsonLine(file, resolution))
  const question = asked?.question ?? { words: questionDigest, deed: '' }
  rememberDecision(places.ownDecisionsFile, { resolution, question })
  // The command log shows the operator's decisions too.
  const { ts } = resolution
  const kind = 'notification.resolve'
  places.appendCommandLog({ ts, kind, workspaceId, notificationId, action, gate: resolution.gate })
  return { ok: true, resolution }
}

function isAction(action: string): action is NotificationAction {
  return (notificationActions as readonly string[]).includes(action)
}

/** Where a decision is written. Checked before anything is created: links may lead anywhere. */
function resolutionsFile(workspaceId: string, places: DecisionPlaces): string {
  const isCore = workspaceId === CORE_INBOX_ID || workspaceId === BUILTIN_ID
  const root = isCore ? places.CORE_ROOT : places.findWorkspace(workspaceId)?.path
  if (isCore) requireCore(places.CORE_ROOT)
  if (!root || !isFolder(root)) throw new Error('workspace not found')
  const folder = workspaceId === CORE_INBOX_ID ? coreInboxFolder(root) : layerFeedFolder(root)
  const file = join(folder, 'resolutions.jsonl')
  places.assertAllowedPath(file)
  if (!isInsideReal(file, root)) throw new Error(OUTSIDE_ROOTS)
  return requireOwnFile(root, file)
}
