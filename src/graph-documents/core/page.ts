import type { CoreMeta, CoreNode } from '../../shared/constellation/document-types.ts'
import { element } from '../elements.ts'
import { post, sendShortcuts } from '../frame.ts'
import { mountGraph } from '../graph.ts'
import { firstNode, keepPlace } from '../place.ts'
import { keepReading } from '../reading.ts'
import { ageOf } from './age.ts'
import { describeNode } from './node-details.ts'

const AGES_EVERY_MS = 30_000

const meta = globalThis.__KELVO__.meta as CoreMeta
const info = document.getElementById('info')!

sendShortcuts(hideNode)
showBranches()
showActivity()
const mode = localStorage.getItem('kelvo:mode') ?? 'amplified'
mountGraph({ mode, onNodeClick: selectNode, onBackgroundClick: hideNode })
globalThis.__KELVO_GRAPH__?.setMode(mode)
const shownBefore = firstNode<CoreNode>()
if (shownBefore) showNode(shownBefore)
keepReading(info)

function selectNode(node: CoreNode): void {
  post({ type: 'nodeSelected', nodeId: node.id, label: node.label, nodePath: '' })
  showNode(node)
}

function showNode(node: CoreNode): void {
  info.replaceChildren(...describeNode(node, meta))
  info.scrollTop = 0
  info.classList.add('open')
  info.inert = false
  keepPlace({ nodeId: node.id, reading: undefined })
}

/** Answers false when there was nothing to hide. */
function hideNode(): boolean {
  if (info.inert) return false
  info.classList.remove('open')
  // The keyboard must not reach the buttons of a hidden panel.
  info.inert = true
  keepPlace({ nodeId: undefined })
  return true
}

function showBranches(): void {
  const rows = meta.legend.map(({ fn, agent, color, count }) => {
    const dot = element('span', 'dot')
    dot.style.background = color
    const kind = element('span', 'muted', agent)
    return element('div', 'branch', dot, fn, kind, element('span', 'count', String(count)))
  })
  document.getElementById('branches')!.append(...rows)
}

function showActivity(): void {
  const panel = document.getElementById('activity')!
  if (meta.activity.length === 0) {
    panel.append(element('p', 'muted', 'no recent activity in synced repos'))
    return
  }
  const ages = meta.activity.map(({ when, repo, host, subject }) => {
    const age = element('span', '')
    const origin = element('div', 'origin', age, element('span', 'repo', repo), host)
    panel.append(element('div', 'commit', origin, subject))
    return { age, when: Date.parse(when) }
  })
  // A document stays for as long as nothing changes, and its commits grow older meanwhile.
  const tell = () => {
    for (const { age, when } of ages) age.textContent = `${ageOf(when, Date.now())} ago`
  }
  tell()
  setInterval(tell, AGES_EVERY_MS)
}
