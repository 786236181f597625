import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TeamConversation, TeamMessage } from '../../../shared/service/messages.ts'
import { answerCalls, type FakeCore } from '../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { useOpenMenu } from '../lib/menu/openMenu.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import { tellRealtime } from '../lib/realtime/handlers.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { tellNodeChange } from '../lib/stores/nodeChanges.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { MessageComposer } from './composer/MessageComposer.tsx'
import { suggestMembers } from './composer/useMentions.ts'
import { archiveChatsOfDeleted } from './connect.start.ts'
import EmojiPicker from './emoji/EmojiPicker.tsx'
import { inFeedOrder, relativeAge } from './feed/feed.ts'
import { isEmailAddress } from './list/NewConversation.tsx'
import { sizeText } from './message/MessageAttachmentView.tsx'
import { MessageBubble } from './message/MessageBubble.tsx'
import { ConversationPane } from './room/ConversationPane.tsx'
import { noteChosen } from './room/chosen.ts'
import { conversationRows } from './room/rows.ts'
import { useMessagingStore } from './store/messagingStore.ts'
import { showConversation } from './store/seen.ts'
import { writeAbout } from './writeTo.ts'

const person = (accountId: string, firstName: string) => ({
  accountId,
  handle: accountId,
  firstName,
  lastName: null,
  name: firstName,
  email: `${accountId}@example.org`,
})
const members = [person('ada', 'Ada'), person('nora', 'Nora'), person('tom', 'Tom')]
const message = (id: string, more: Partial<TeamMessage> = {}): TeamMessage => ({
  id,
  conversationId: 'c',
  fromAccount: 'nora',
  body: id,
  attachment: null,
  parentId: null,
  replyCount: 0,
  reactions: [],
  proposals: [],
  createdAt: Date.now(),
  editedAt: null,
  deletedAt: null,
  ...more,
})
const conversation = (more: Partial<TeamConversation> = {}): TeamConversation => ({
  id: 'c',
  kind: 'space',
  title: 'Studio',
  orgId: 'o',
  objectKind: null,
  objectId: null,
  visibility: 'open',
  mayManage: false,
  members,
  unreadCount: 0,
  mentioned: false,
  notifLevel: 'all',
  lastMessage: null,
  lastMessageAt: 1,
  ...more,
})

type Body = Record<string, unknown>
/** What the service answers, by call; a failing line throws. */
let service: Record<string, (body: Body) => unknown>
let asked: [call: string, body: Body][]
let core: FakeCore
let kept: string | null

beforeEach(() => {
  takeServiceAddress('https://account.test')
  asked = []
  kept = null
  core = answerCalls({
    teamChat: {
      readUnsent: () => kept,
      keepUnsent(_, text) {
        kept = text
      },
    },
    ai: { setConversationSnapshot: () => undefined },
    notifications: { post: () => undefined as never },
  })
  service = {
    listConversations: () => [conversation()],
    inbox: () => ({ items: [] }),
    messages: () => [message('first', { createdAt: 1 })],
    markRead: () => true,
    sendMessage: ({ id, text, parentId }) =>
      message(String(id), { body: String(text), fromAccount: 'ada', parentId: (parentId as string) ?? null }),
  }
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const call = new URL(address).pathname.replace('/chat/', '')
    const given = JSON.parse(body ?? '{}') as Body
    asked.push([call, given])
    const result = service[call]?.(given)
    if (result instanceof Response) return result
    return Response.json({ ok: true, result: result ?? null })
  })
  useAccountStore.setState({ sessionToken: 'token', account: { id: 'ada', email: 'ada@example.org', handle: 'ada' } })
})
afterEach(() => {
  cleanup()
  useMessagingStore.getState().disconnect()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const store = () => useMessagingStore.getState()
const connected = async () => {
  await store().connect('token')
  await store().openConversation('c')
}
const bodies = () => store().messagesByConv.c?.map(({ body }) => body)
const calls = (name: string) => asked.filter(([call]) => call === name)
const noLine = () => {
  throw new TypeError('no line')
}

test('what is written without a line is there, survives a restart and goes out once when the line is back', async () => {
  await connected()
  const send = service.sendMessage
  service.sendMessage = noLine
  expect(store().send('one')).toBe(true)
  store().send('two')
  expect(store().outgoing.map(({ text, state }) => [text, state])).toEqual([
    ['one', 'sending'],
    ['two', 'sending'],
  ])
  await waitFor(() => expect(store().outgoing.every(({ state }) => state === 'failed')).toBe(true))
  const ids = store().outgoing.map(({ id }) => id)
  store().disconnect()
  await waitFor(() => expect(kept).toContain('two'))
  expect(store().outgoing).toEqual([])

  await store().connect('token')
  await waitFor(() => expect(store().outgoing.every(({ state }) => state === 'failed')).toBe(true))
  service.sendMessage = send as (body: Body) => unknown
  await store().openConversation('c')
  tellRealtime('reconnect')
  await waitFor(() => expect(store().outgoing).toEqual([]))
  expect(bodies()).toEqual(['first', 'one', 'two'])
  // The service tells them apart from new ones by these.
  expect(
    calls('sendMessage')
      .slice(-2)
      .map(([, { id }]) => id),
  ).toEqual(ids)
})

test('what the service refuses says why and does not hold up the rest', async () => {
  await connected()
  const send = service.sendMessage
  service.sendMessage = (body) =>
    body.text === 'bad' ? Response.json({ error: 'You may not do this here.' }, { status: 403 }) : send?.(body)
  store().send('bad')
  store().send('good')
  await waitFor(() => expect(bodies()).toContain('good'))
  expect(store().outgoing.map(({ text, refusal }) => [text, refusal])).toEqual([['bad', 'You may not do this here.']])
  tellRealtime('reconnect')
  await waitFor(() => expect(calls('listConversations').length).toBeGreaterThan(2))
  expect(calls('sendMessage').filter(([, { text }]) => text === 'bad')).toHaveLength(1)
})

test('the answer and the socket bring a message once, and the own one raises no notice', async () => {
  await connected()
  service.sendMessage = ({ id, text }) => {
    const sent = message(String(id), { body: String(text), fromAccount: 'ada' })
    tellRealtime('message', { conversationId: 'c', message: sent })
    return sent
  }
  store().send('once')
  await waitFor(() => expect(store().outgoing).toEqual([]))
  expect(bodies()).toEqual(['first', 'once'])
  expect(core.argsOf('notifications:post')).toEqual([])
})

test('only what is before the eyes of the user counts as read', async () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  await connected()
  const end = showConversation('c')
  service.listConversations = () => [conversation({ unreadCount: calls('markRead').length ? 0 : 1 })]
  tellRealtime('message', { conversationId: 'c', message: message('news') })
  await waitFor(() => expect(store().unreadTotal).toBe(1))
  expect(calls('markRead')).toEqual([])
  focus.mockReturnValue(true)
  dispatchEvent(new Event('focus'))
  await waitFor(() => expect(store().unreadTotal).toBe(0))
  expect(calls('markRead')).toHaveLength(1)
  end()
  focus.mockRestore()
})

test('what came into the open conversation without a line counts as read once it is there', async () => {
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  await connected()
  const end = showConversation('c')
  service.listConversations = () => [conversation({ unreadCount: calls('markRead').length ? 0 : 1 })]
  tellRealtime('reconnect')
  await waitFor(() => expect(calls('markRead')).toHaveLength(1))
  await waitFor(() => expect(store().unreadTotal).toBe(0))
  end()
  focus.mockRestore()
})

test('a reaction that could not be kept is taken back', async () => {
  await connected()
  service.addReaction = noLine
  await store().react('first', '👍')
  expect(store().messagesByConv.c?.[0]?.reactions).toEqual([])
  expect(calls('addReaction')).toHaveLength(1)
})

test('somebody who goes on typing stays', async () => {
  await connected()
  vi.useFakeTimers()
  const typing = () => tellRealtime('typing', { ...person('tom', 'Tom'), conversationId: 'c' })
  typing()
  vi.advanceTimersByTime(3000)
  typing()
  vi.advanceTimersByTime(4000)
  expect(Object.keys(store().typingByConv.c ?? {})).toEqual(['tom'])
  vi.advanceTimersByTime(1000)
  expect(store().typingByConv.c).toEqual({})
})

const field = () => screen.getByRole('textbox', { name: 'Message' }) as HTMLTextAreaElement
const type = (value: string) => fireEvent.change(field(), { target: { value } })

test('Enter completes a mention first, then sends; one that ends a composition does neither', async () => {
  await connected()
  const sent: string[] = []
  render(<MessageComposer conversationId="c" onSend={(text) => Boolean(sent.push(text))} />)
  type('Ask @no')
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect([field().value, sent]).toEqual(['Ask @nora ', []])
  fireEvent.keyDown(field(), { key: 'Enter', isComposing: true })
  expect(sent).toEqual([])
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect([field().value, sent]).toEqual(['', ['Ask @nora']])
  // Escape closes the list for this "@", and for no later one.
  type('Ask @no')
  fireEvent.keyDown(field(), { key: 'Escape' })
  expect(screen.queryByRole('listbox')).toBeNull()
  fireEvent.keyDown(field(), { key: 'Enter' })
  expect(sent.at(-1)).toBe('Ask @no')
  type('Ask @no')
  expect(screen.getByRole('listbox')).toBeTruthy()
})

test('whoever chooses a conversation writes in it at once, unless they write elsewhere', async () => {
  const pane = (id: string) => (
    <>
      <input aria-label="elsewhere" />
      <ConversationPane conversation={conversation({ id })} />
    </>
  )
  const { rerender } = render(pane('c'))
  expect(document.activeElement).toBe(document.body)
  act(noteChosen)
  expect(document.activeElement).toBe(field())
  type('half')
  rerender(pane('d'))
  expect(document.activeElement).toBe(field())
  rerender(pane('c'))
  expect([document.activeElement === field(), field().selectionStart]).toEqual([true, 4])
  screen.getByLabelText('elsewhere').focus()
  act(noteChosen)
  expect(document.activeElement).toBe(screen.getByLabelText('elsewhere'))
})

test('words that were not sent are there when the conversation is opened again', async () => {
  await connected()
  const { unmount } = render(<MessageComposer conversationId="c" onSend={() => false} />)
  type('half a thought')
  fireEvent.keyDown(field(), { key: 'Enter' })
  unmount()
  render(<MessageComposer conversationId="c" onSend={() => true} />)
  expect(field().value).toBe('half a thought')
  act(() => useMessagingStore.getState().setPendingDraft({ conversationId: 'c', text: 'Drafted for you' }))
  expect(field().value).toBe('half a thought\n\nDrafted for you')
})

test('a clearer wording can be taken back, and editing makes it one’s own', async () => {
  await connected()
  service.clarifyDraft = () => ({ text: 'Clear words.' })
  render(<MessageComposer conversationId="c" onSend={() => true} />)
  type('unclear')
  const clarify = async () => {
    fireEvent.click(screen.getByRole('button', { name: 'Clarify this draft before sending' }))
    await waitFor(() => expect(field().value).toBe('Clear words.'))
  }
  await clarify()
  fireEvent.click(screen.getByRole('button', { name: 'Revert to your original wording' }))
  expect(field().value).toBe('unclear')
  await clarify()
  type('Clear words, mine.')
  await clarify()
})

test('a changed message that could not be saved is there again when it is edited', async () => {
  const saved = [false, true]
  const onEdit = vi.fn(async () => saved.shift())
  render(<MessageBubble mine myId="ada" members={members} message={message('m')} onReact={() => {}} onEdit={onEdit} />)
  const edit = () => {
    fireEvent.pointerEnter(screen.getByTestId('message'))
    fireEvent.click(screen.getByLabelText('Message actions'))
    const row = useOpenMenu.getState().menu?.items.find((item) => 'label' in item && item.label === 'Edit')
    act(() => row && 'onClick' in row && void row.onClick?.())
    return screen.getByLabelText<HTMLTextAreaElement>('Edit message')
  }
  fireEvent.change(edit(), { target: { value: 'at noon' } })
  await act(async () => void fireEvent.keyDown(screen.getByLabelText('Edit message'), { key: 'Enter' }))
  expect(useNoticeStore.getState().notice?.text).toContain('could not be saved')
  expect(edit().value).toBe('at noon')
  await act(async () => void fireEvent.keyDown(screen.getByLabelText('Edit message'), { key: 'Enter' }))
  expect(onEdit.mock.calls).toEqual([['at noon'], ['at noon']])
  expect(edit().value).toBe('m')
})

test('words of others are text, and a deleted message offers nothing', () => {
  const shared = { mine: false, myId: 'ada', members, senderName: 'Nora', onReact: () => {}, onOpenThread: () => {} }
  const { container, rerender } = render(<MessageBubble {...shared} message={message('m', { body: '<img src=x> @ada' })} />)
  expect(container.querySelector('img')).toBeNull()
  expect(container.textContent).toContain('<img src=x> @ada')
  const reactions = [{ emoji: '👍', accountIds: ['ada'] }]
  rerender(<MessageBubble {...shared} message={message('m', { body: '', deletedAt: 5, editedAt: 4, replyCount: 2, reactions })} />)
  fireEvent.pointerEnter(screen.getByTestId('message'))
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual(['👍 1'])
  expect(container.textContent).toContain('This message was deleted')
  expect(container.textContent).not.toContain('edited')
})

test('a new day and somebody else begin a new part of the list', () => {
  const day = new Date(2026, 2, 1, 12).getTime()
  const rows = conversationRows(
    [
      message('a', { createdAt: day }),
      message('b', { createdAt: day + 1 }),
      message('c', { createdAt: day + 86_400_000, fromAccount: 'tom' }),
    ],
    [],
  )
  expect(rows.map((row) => row.kind === 'message' && [row.key, row.isFirst, row.isNewDay])).toEqual([
    ['a', true, true],
    ['b', false, false],
    ['c', true, true],
  ])
})

test.each([
  [59_000, 'now'],
  [61 * 60_000, '1h'],
  [25 * 3_600_000, '1d'],
  [5 * 60_000, '5m'],
])('%d ms ago reads “%s”', (age, words) => {
  expect(relativeAge(1e12 - age, 1e12)).toBe(words)
})

test('small rules', () => {
  expect(['a@b.org', '@ada', 'ada', 'a@b', 'a b@c.org'].map(isEmailAddress)).toEqual([true, false, false, false, false])
  expect([999, 1500, 12_400_000].map(sizeText)).toEqual(['999 bytes', '1.5 KB', '12 MB'])
  expect(suggestMembers('@', members)).toHaveLength(3)
  const list = [
    conversation({ id: 'old', lastMessageAt: 1 }),
    conversation({ id: 'new', lastMessageAt: 2 }),
    conversation({ id: 'me', mentioned: true }),
  ]
  expect(inFeedOrder(list, new Set(['old'])).map(({ id }) => id)).toEqual(['old', 'me', 'new'])
})

test('a voice note that could not be attached is in Files; what is attached is there after a look elsewhere', async () => {
  await connected()
  vi.stubGlobal(
    'MediaRecorder',
    class {
      mimeType = 'audio/webm'
      onstop = () => {}
      start() {}
      stop() {
        this.onstop()
      }
    },
  )
  const getUserMedia = async () => ({ getTracks: () => [], getAudioTracks: () => [] })
  Object.defineProperty(navigator, 'mediaDevices', { value: { getUserMedia }, configurable: true })
  core.answer({ media: { micStatus: () => 'granted' }, files: { ingestBuffer: () => ({ id: 'f' }) as never } })
  const show = () => render(<MessageComposer conversationId="c" onSend={() => true} />)
  const speak = async () => {
    fireEvent.click(screen.getByRole('button', { name: 'Record a voice note' }))
    fireEvent.click(await screen.findByRole('button', { name: 'Stop recording' }))
  }
  const { unmount } = show()
  vi.stubGlobal('fetch', async () => Response.error())
  await speak()
  await waitFor(() => expect(core.argsOf('files:ingestBuffer')).toMatchObject([[{ originalName: 'voice-note.webm' }]]))
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, attachment: { id: 'a', sizeBytes: 2 } }))
  await speak()
  await screen.findByText('Voice note')
  unmount()
  show()
  fireEvent.click(screen.getByRole('button', { name: 'Remove attachment' }))
  expect(screen.queryByText('Voice note')).toBeNull()
  expect(core.argsOf('files:ingestBuffer')).toHaveLength(1)
})

test('a desk that comes back from the Trash has its conversation again', async () => {
  const calls: string[] = []
  useMessagingStore.setState({
    conversations: [conversation({ orgId: null, objectKind: 'desk', objectId: 'stall', title: 'The stall' })],
    archiveObjectChannel: async (kind, id) => void calls.push(`archive ${kind} ${id}`),
    resolveObjectChannel: async (kind, id, title) => {
      calls.push(`open ${kind} ${id} ${title}`)
      return 'c'
    },
  })
  archiveChatsOfDeleted()
  tellNodeChange({ type: 'removed', ids: ['stall', 'other'] })
  tellNodeChange({ type: 'restored', ids: ['stall', 'other'] })
  await waitFor(() => expect(calls).toEqual(['archive desk stall', 'open desk stall The stall']))
})

test('Enter takes the first of what was sought, and nothing before that', () => {
  const onPick = vi.fn()
  render(<EmojiPicker anchor={{ current: document.body }} onPick={onPick} onClose={() => {}} />)
  const field = screen.getByRole('searchbox')
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.change(field, { target: { value: 'giraffe' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(onPick.mock.calls).toEqual([['🦒']])
})

test('a conversation that the service makes opens for those who wait, and leaves the one that was chosen meanwhile', async () => {
  Object.assign(service, { createChannel: () => 'new', handleExists: () => true, startDirectMessage: () => 'dm' })
  const { connect, createChannel, openConversation, startDm } = useMessagingStore.getState()
  await connect('token')
  await openConversation('c')
  await createChannel('o', 'plants')
  expect(useMessagingStore.getState().activeId).toBe('new')
  const making = createChannel('o', 'trees')
  await openConversation('c')
  await making
  expect(useMessagingStore.getState().activeId).toBe('c')
  // A message that goes out by itself begins one as well.
  expect(await startDm('nora')).toEqual({ ok: true, id: 'dm' })
  expect(useMessagingStore.getState().activeId).toBe('c')
})

test('the messages come up with the conversation about a document, and not before with another one', async () => {
  const found = Promise.withResolvers<string>()
  await useMessagingStore.getState().connect('token')
  useMessagingStore.setState({ activeId: 'c', resolveObjectChannel: () => found.promise })
  useViewStore.getState().goHome()
  const opening = writeAbout('document', 'letter', 'Letter')
  expect(useViewStore.getState().view.kind).toBe('home')
  found.resolve('about')
  await opening
  expect([useViewStore.getState().view.kind, useMessagingStore.getState().activeId]).toEqual(['messages', 'about'])
})
