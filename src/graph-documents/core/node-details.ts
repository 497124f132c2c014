import type { CoreMeta, CoreNode } from '../../shared/constellation/document-types.ts'
import { button, element } from '../elements.ts'
import { post } from '../frame.ts'

/** What the info panel says of a node. The app makes file names in its rows openable. */
export function describeNode(node: CoreNode, meta: CoreMeta): HTMLElement[] {
  const dot = element('span', 'dot')
  dot.style.background = node.color
  return [
    element('header', '', dot, node.label),
    element('p', 'kind', node.type),
    ...(node.workspaceSummary ? [pair('workspace', node.workspaceSummary)] : []),
    ...(node.type === 'root' ? describeRoot(meta) : describeBranch(node)),
    ...section('notifications', node.notifications, 6, bullet),
    ...section('folders', node.folders, 8, folderRow),
    ...section('important files', node.mappedFiles, 8, fileRow),
    ...section('workflows', node.workflows, 8, fileRow),
    ...section('logs', node.logs, 6, fileRow),
    ...section('prompts / skills', node.prompts, 8, fileRow),
    ...section('safe actions', node.safeActions, 6, bullet),
    ...section('files', node.files, 6, fileRow),
  ]
}

function describeRoot({ health, priorities }: CoreMeta): HTMLElement[] {
  return [
    pair('health', health.score),
    pair('stale signals', String(health.stale)),
    ...section('needs you', priorities, priorities.length, bullet),
  ]
}

function describeBranch(node: CoreNode): HTMLElement[] {
  return [
    pair('primitive', node.primitive || node.type),
    pair('status', node.status || 'unknown'),
    pair('owner', node.owner || 'n/a'),
    pair('runtime', node.runtime || 'n/a'),
    pair('next action', node.nextAction || 'Inspect evidence and linked files.'),
    ...section('workflows', node.automations, 8, ({ name, schedule }) => named(name, schedule)),
    ...section('skills', node.skills, 8, ({ name, runtimeOwner, status }) =>
      named(name, runtimeOwner || status || ''),
    ),
  ]
}

function section<Item>(
  title: string,
  items: Item[] | undefined,
  limit: number,
  row: (item: Item) => HTMLElement,
): HTMLElement[] {
  if (!items?.length) return []
  const more = items.length > limit ? [bullet('… and more')] : []
  return [element('h3', '', title), ...items.slice(0, limit).map(row), ...more]
}

const pair = (key: string, value: string) =>
  element('div', 'pair', element('span', 'key', key), element('span', 'iv', value))

const bullet = (text: string) => element('div', 'ip', `• ${text}`)

const named = (name: string, detail: string) =>
  element('div', 'ip', `${name} `, element('span', 'muted', detail))

const fileRow = (path: string) =>
  pathRow('kelvo-file-open', 'open', path, () => globalThis.__KELVO_OS_OPEN_FILE__?.(path))

const folderRow = (path: string) =>
  pathRow('kelvo-folder-browse', 'browse', path, () =>
    post({ type: 'browsePath', path, label: '' }),
  )

/** The graph listens to the whole window: a press on a row must not reach it. */
function pathRow(kind: string, badge: string, path: string, open: () => void): HTMLElement {
  const row = button(`ip ${kind}`, open, path, element('span', 'open-badge', badge))
  row.dataset.kelvoPath = path
  for (const type of ['mousedown', 'mouseup', 'click']) {
    row.addEventListener(type, (event) => event.stopPropagation())
  }
  return row
}
