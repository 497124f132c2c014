// @vitest-environment happy-dom
import { act, type ReactNode, StrictMode, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test, vi } from 'vitest'
import type { BoardroomFeedRow } from '../../shared/boardroom/types.ts'
import { pageState } from '../page-state.ts'
import { forgetAll } from '../test-page-state.ts'
import { PanelSeenContext } from '../widgets/panel-seen.ts'
import { enter } from '../widgets/test-typing.ts'
import { openChatRoom } from '../workbench/chat-hand-off.ts'
import type { PanelParameters } from '../workbench/dock.ts'
import { useWorkbench, WorkspaceDockContext } from '../workbench/dock-context.ts'
import { createStore } from '../workbench/store.ts'
import { sendWindowEvent } from '../workbench/window-events.ts'
import { activeWorkspace } from '../workbench/workbench-state.ts'
import { BoardroomView, ChatHub } from './ChatHub.tsx'
import { AgentFeedRoom } from './feed/AgentFeedRoom.tsx'
import { resolveBoardroomIdentity } from './feed/identity.ts'
import { useOpenRooms } from './open-rooms.ts'
import { TeamChatRoom } from './team/TeamChatRoom.tsx'

const bridge = vi.hoisted(() => ({
  getBoardroom: vi.fn(),
  chatTeamList: vi.fn(),
  chatTeamPost: vi.fn(),
  teamList: vi.fn(),
  onTeamChatEvent: vi.fn((_listener: (notice: { room: string }) => void) => () => {}),
  onTeamChatStatus: vi.fn(() => () => {}),
}))
vi.mock('../bridge.ts', () => ({ kelvoOS: bridge }))

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  forgetAll()
})

async function draw(screen: ReactNode) {
  const element = document.createElement('div')
  document.body.replaceChildren(element)
  await act(async () => createRoot(element).render(screen))
  return element
}

test.each([
  ['tosk', '', 'Truvo', 'CMO', 'T'],
  ['Penfra', 'Treasurer', 'Penfra', 'Treasurer', 'P'],
  ['mara  quill smith', '', 'mara  quill smith', 'Boardroom', 'MQ'],
  ['Dovan', '', 'Dovan', 'You', 'D'],
  ['', '', 'Board', 'Boardroom', 'B'],
])('a post by %j, role %j', (name, role, label, shownRole, initials) => {
  expect(resolveBoardroomIdentity(name, role)).toMatchObject({ label, role: shownRole, initials })
})

test('the feed shows the newest post first, and forgets a filter that finds nothing', async () => {
  const posts: BoardroomFeedRow[] = [
    { agent: 'tosk', title: 'Old', ts: '2030-01-01' },
    { agent: 'Lumo', title: 'None' },
    { agent: 'Truvo', title: 'New', ts: '2030-01-02' },
  ]
  bridge.getBoardroom.mockResolvedValue({ ok: true, feed: posts })
  const feed = await draw(<AgentFeedRoom />)
  const titles = () => [...feed.querySelectorAll('h3')].map((title) => title.textContent)
  expect(titles()).toEqual(['New', 'Old', 'None'])
  await enter(feed.querySelector('select'), 'Lumo')
  expect(titles()).toEqual(['None'])

  bridge.getBoardroom.mockResolvedValue({ ok: true, feed: posts.slice(0, 1) })
  await act(async () => feed.querySelector('button')!.click())
  expect(titles()).toEqual(['Old'])
  bridge.getBoardroom.mockResolvedValue({ ok: false, error: 'no Core', feed: [] })
  await act(async () => feed.querySelector('button')!.click())
  expect([feed.textContent?.includes('Feed unavailable (no Core).'), titles()]).toEqual([
    true,
    ['Old'],
  ])
})

const SelectedRoom = () => useOpenRooms(null).selected.id

test('a room that another screen asks for opens, and stays until the operator goes on', async () => {
  const drawChat = () =>
    draw(
      <StrictMode>
        <WorkspaceDockContext value={{ state: createStore({}), actions: {} } as never}>
          <SelectedRoom />
        </WorkspaceDockContext>
      </StrictMode>,
    )
  openChatRoom('lumo')
  expect((await drawChat()).textContent).toBe('lumo')
  const chat = await drawChat()
  expect(chat.textContent).toBe('lumo')

  await act(async () => openChatRoom('oskin'))
  expect(chat.textContent).toBe('oskin')
  // The operator goes on to another room.
  pageState.write('orrelin.chat.room.core', 'penfra')
  expect((await drawChat()).textContent).toBe('penfra')
})

const ActiveRoom = () => useOpenRooms(useWorkbench(activeWorkspace)).selected.key

test('a room asked for after a change of the workspace opens in a chat that was out of sight', async () => {
  const inWorkspace = (activeId: string) => ({
    workspaces: { activeId, workspaces: [{ id: 'acme' }, { id: 'beta' }] },
  })
  const state = createStore(inWorkspace('acme'))
  const chat = document.createElement('div')
  const root = createRoot(chat)
  const draw = (isSeen: boolean) =>
    act(async () =>
      root.render(
        <WorkspaceDockContext value={{ state, actions: {} } as never}>
          <PanelSeenContext value={isSeen}>
            <ActiveRoom />
          </PanelSeenContext>
        </WorkspaceDockContext>,
      ),
    )
  await draw(true)
  await draw(false)
  await act(async () => state.set(inWorkspace('beta')))
  await act(async () => openChatRoom('penfra'))
  await draw(true)
  expect(chat.textContent).toBe('penfra.beta')
  await act(async () => state.set(inWorkspace('acme')))
  expect(chat.textContent).toBe('boardroom.acme')
})

function WorkingRoom({ end }: { end: () => void }) {
  const { selected, report } = useOpenRooms(useWorkbench(activeWorkspace))
  useEffect(
    () => report(selected.key, { isRunning: true, work: { sessionId: 'a', end } }),
    [report, selected.key, end],
  )
  return null
}

test('agents stop with the folder that is disconnected, though the chat is out of sight', async () => {
  const workspaces = { activeId: 'acme', workspaces: [{ id: 'acme' }, { id: 'beta' }] }
  const end = vi.fn()
  await draw(
    <WorkspaceDockContext value={{ state: createStore({ workspaces }), actions: {} } as never}>
      <PanelSeenContext value={false}>
        <WorkingRoom end={end} />
      </PanelSeenContext>
    </WorkspaceDockContext>,
  )
  const disconnect = (id: string) =>
    act(async () => sendWindowEvent('orrelin:workspace-disconnected', { id }))
  await disconnect('beta')
  expect(end).not.toHaveBeenCalled()
  await disconnect('acme')
  expect(end).toHaveBeenCalledOnce()
})

test('the team is written to under a name, and hears of its own room alone', async () => {
  const oskin = { id: 'agent:oskin', name: 'Oskin' }
  pageState.write('orrelin.chat.author.v1', JSON.stringify(oskin))
  bridge.teamList.mockResolvedValue({ ok: true, members: [oskin, { id: 'm1', name: 'Mara' }] })
  const message = { id: '1', author_name: 'Mara', body: 'Hello', created_at: '2030-01-01' }
  bridge.chatTeamList.mockResolvedValue({ ok: true, backend: 'local', messages: [message] })
  bridge.chatTeamPost.mockResolvedValue({ ok: false, error: 'store is full' })
  const team = await draw(<TeamChatRoom active={false} />)
  expect(team.textContent).toContain('Messages are staying on this machine.')
  const [send] = [...team.querySelectorAll('button')]
  await enter(team.querySelector('textarea'), ' Hi ')
  expect(send!.disabled).toBe(true)
  expect(team.querySelector('select')?.textContent).toBe("Who's posting?Mara")
  await enter(team.querySelector('select'), 'm1')
  const press = (detail: number) =>
    act(async () => void send!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail })))
  await press(1)
  // The second press of a double click.
  await press(2)
  expect(bridge.chatTeamPost).toHaveBeenCalledOnce()
  expect(bridge.chatTeamPost).toHaveBeenCalledWith('boardroom', {
    body: 'Hi',
    authorId: 'm1',
    authorName: 'Mara',
  })
  expect(team.textContent).toContain('store is full')
  expect(team.querySelector('textarea')!.value).toBe(' Hi ')

  let answer: (posted: object) => void
  bridge.chatTeamPost.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await press(1)
  await enter(team.querySelector('textarea'), ' Hi \nAnd another')
  await act(async () => answer({ ok: true }))
  expect(team.querySelector('textarea')!.value).toBe('And another')

  const [notify] = bridge.onTeamChatEvent.mock.lastCall!
  const asked = bridge.chatTeamList.mock.calls.length
  await act(async () => notify({ room: 'another' }))
  expect(bridge.chatTeamList).toHaveBeenCalledTimes(asked)
  await act(async () => notify({ room: 'boardroom' }))
  expect(bridge.chatTeamList).toHaveBeenCalledTimes(asked + 1)
})

test('pressing the open room takes the keys there, but none from another view or an open menu', async () => {
  pageState.write('orrelin.chat.room.core', 'feed')
  bridge.getBoardroom.mockResolvedValue({ ok: true, feed: [] })
  bridge.teamList.mockResolvedValue({ ok: true, members: [] })
  bridge.chatTeamList.mockResolvedValue({ ok: true, backend: 'supabase', messages: [] })
  const state = createStore({ workspaces: { workspaces: [], activeId: null } })
  const panel = { active: true, visible: true, parameters: {} as PanelParameters }
  const views = await draw(
    <WorkspaceDockContext value={{ state, actions: {} } as never}>
      <ChatHub {...panel} panelId="here" />
      <BoardroomView {...panel} active={false} panelId="there" />
    </WorkspaceDockContext>,
  )
  const team = views.querySelector<HTMLElement>('[title^="Team:"]')!
  for (let press = 0; press < 2; press += 1) {
    team.focus()
    await act(async () => team.click())
    expect(document.activeElement?.tagName).toBe('TEXTAREA')
  }
  const open = [...views.querySelectorAll('[aria-current="true"] strong')]
  expect(open.map(({ textContent }) => textContent)).toEqual(['Team', 'Feed'])

  const menu = views.appendChild(document.createElement('button'))
  menu.setAttribute('popover', 'manual')
  menu.focus()
  await act(async () => openChatRoom('team'))
  expect(document.activeElement).toBe(menu)
})
