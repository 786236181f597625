import { beforeEach, expect, test } from 'vitest'
import type {
  ChatConversationMeta,
  ChatMessageDraft,
  ChatProposal,
  ChatStreamRequest,
  StoredConversation,
} from '../../../../shared/assistant/types.ts'
import { PERSONAL_ORG_ID } from '../../../../shared/records/common.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { flushPage } from '../../lib/link/flush.ts'
import { assistant } from '../../lib/services/assistant.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { offerAssistant } from '../overlay/assistant.start.ts'
import { humaniseChatError } from './chatError.ts'
import { PENDING_THREAD_KEY, useChatStore } from './chatStore.ts'
import { toSpeechText } from './speech.ts'

const store = () => useChatStore.getState()
const first = useChatStore.getState()
const table = { id: 't', kind: 'create-table', title: 'Open', columns: [] } satisfies ChatProposal

let core: FakeCore
let made: (meta: ChatConversationMeta) => void
let stored: Record<string, ChatMessageDraft[]>
const metaOf = (id: string): ChatConversationMeta => {
  return { id, taskId: null, title: id, createdAt: 1, updatedAt: 1, context: null, linkedDesks: [], mode: 'chat', webSearch: false }
}

beforeEach(() => {
  useChatStore.setState(first)
  stored = {}
  core = answerCalls({
    aiChat: {
      createConversation: () => new Promise<ChatConversationMeta>((done) => (made = done)) as never,
      appendMessage(id, message) {
        stored[id] = [...(stored[id] ?? []), message]
        return { id: `${id}-${message.ts}` } as never
      },
      listConversations: () => [metaOf('c1')],
      getConversation: (id): StoredConversation => ({
        meta: metaOf(id),
        messages: (stored[id] ?? []).map((message) => {
          const empty = { proposals: [], applied: {}, sources: [], question: null, trace: null, mentions: [], blocks: [], grounding: null }
          return { id: `${id}-${message.ts}`, ...empty, ...message }
        }),
      }),
      setMessageApplied: () => {},
      deleteConversation: () => {},
    },
    chat: { sendStream: () => ({ ok: true }) as never, cancelStream: () => ({ ok: true }) },
    signals: { record: () => ({ id: 's' }) as never, matchState: () => null as never, markPrompted: () => null as never },
    voiceCommand: { getPrefs: () => ({}) as never },
  })
})

const texts = (key: string) =>
  store()
    .getMessages(key)
    .map(({ role, content }) => `${role}: ${content}`)
const requests = () => core.argsOf('chat:sendStream').map(([request]) => request as ChatStreamRequest)
const settled = () => new Promise((done) => setTimeout(done, 20))
const say = (type: string, payload: unknown, at = -1) => core.tell(`chat:stream:${requests().at(at)?.requestId}`, { type, payload })
const answer = (content: string) => ({ ok: true, message: { role: 'assistant', content, ts: 1 }, proposals: [table] })

test('a first message shows at once, makes its conversation, and both sides are kept in it', async () => {
  store().setThreadDraft(PENDING_THREAD_KEY, { type: 'doc' })
  const sent = store().send(null, 'What is open?', PENDING_THREAD_KEY)
  expect(texts(PENDING_THREAD_KEY)).toEqual(['user: What is open?'])
  made(metaOf('c1'))
  await settled()
  expect(store().conversationKey()).toBe('c1')
  expect(store().draftDocByThread).toEqual({ c1: { type: 'doc' } })
  expect(requests()[0]?.conversationId).toBe('c1')

  say('reply-delta', '  ')
  expect(texts('c1')).toHaveLength(1)
  say('reply-delta', 'Three')
  say('complete', answer('Three things.'))
  say('complete', answer('Four.'))
  await sent
  expect(texts('c1')).toEqual(['user: What is open?', 'assistant: Three things.'])
  expect(store().isSending('c1')).toBe(false)
  expect(stored.c1?.map(({ content }) => content)).toEqual(['What is open?', 'Three things.'])

  const { ts } = store().getMessages('c1')[1] ?? { ts: 0 }
  store().markProposalApplied(ts, 't', { message: 'Made', target: null, appliedAt: 1, createdId: 'x' })
  expect(core.argsOf('aiChat:setMessageApplied')[0]?.slice(0, 2)).toEqual(['c1', `c1-${ts}`])
  store().rewindTo('c1', 1)
  expect([store().getProposals(ts), store().appliedProposals]).toEqual([[], {}])
  await store().openConversation('c1')
  expect(texts('c1')).toHaveLength(2)
})

test('an answer keeps the conversation it began in, wherever the user has gone meanwhile', async () => {
  const sent = store().send(null, 'One', PENDING_THREAD_KEY)
  store().newConversation()
  expect(texts(PENDING_THREAD_KEY)).toEqual([])
  made(metaOf('c1'))
  await settled()
  expect(store().activeConversationId).toBeNull()
  say('reply-delta', 'On it')
  // Opening it again while the answer arrives must not lose the answer.
  await store().openConversation('c1')
  say('complete', answer('On it.'))
  await sent
  expect(texts('c1')).toEqual(['user: One', 'assistant: On it.'])
  expect(stored.c1).toHaveLength(2)
})

test('what is half written in a new chat, and what it mentions, is still there after a look at another one', () => {
  const roof = { kind: 'widget', id: 'w', title: 'Roof', icon: 'note', taskId: null, conversationKey: PENDING_THREAD_KEY }
  store().setThreadDraft(PENDING_THREAD_KEY, { type: 'doc' })
  store().addMentionRef(roof)
  useChatStore.setState({ activeConversationId: 'c1' })
  store().newConversation()
  expect([store().draftDocByThread, store().mentions]).toEqual([{ [PENDING_THREAD_KEY]: { type: 'doc' } }, [roof]])
  store().setThreadDraft(PENDING_THREAD_KEY, null)
  store().newConversation()
  expect(store().mentions).toEqual([])
})

test('a question from elsewhere takes nothing with it that the half-written one mentions', async () => {
  core.answer({ chat: { hasApiKey: () => true }, localAi: {} })
  offerAssistant()
  store().setThreadDraft(PENDING_THREAD_KEY, { type: 'doc' })
  store().addMentionRef({ kind: 'widget', id: 'w', title: 'Roof', icon: 'note', taskId: null, conversationKey: PENDING_THREAD_KEY })
  assistant()?.begin?.('What is due today?')
  made(metaOf('c1'))
  await settled()
  expect(requests()).toMatchObject([{ mentions: [], pinnedWidgetId: null }])
  expect(store().mentions).toMatchObject([{ id: 'w', conversationKey: 'c1' }])
})

test('what the user was doing stays in the conversation in which it was told', async () => {
  core.answer({ trail: { summarize: () => ({ ok: true, summary: 'You wrote about the roof.', eventCount: 0 }) } })
  useChatStore.setState({ activeConversationId: 'c1' })
  await store().recap(null)
  await store().openConversation('c1')
  expect(texts('c1')).toEqual(['assistant: You wrote about the roof.'])
})

test('what had come of an answer when the program ended is there at the next start, once', async () => {
  useChatStore.setState({ activeConversationId: 'c1' })
  void store().send(null, 'What is open?', 'c1')
  await settled()
  say('reply-delta', 'Three things: the')
  say('reply-delta', 'Three things: the roof, the')
  await flushPage()
  // As after a new start.
  useChatStore.setState(first)
  await Promise.all([store().openConversation('c1'), store().openConversation('c1')])
  expect(texts('c1')).toEqual(['user: What is open?', 'assistant: Three things: the roof, the'])
  expect(Object.values(store().traceByMessage)).toMatchObject([{ status: 'error', error: expect.stringContaining('was closed') }])
})

test('an answer that comes while another organisation is open is kept once its own one is open again', async () => {
  const sent = store().send(null, 'What is open?', PENDING_THREAD_KEY)
  made(metaOf('c1'))
  await settled()
  useOrgStore.setState({ activeOrgId: 'other' })
  say('complete', answer('Three things.'))
  await sent
  expect(stored.c1).toHaveLength(1)
  await flushPage()
  expect(localStorage.getItem('zv.assistant.answer.c1')).toContain('Three things.')
  useOrgStore.setState({ activeOrgId: PERSONAL_ORG_ID })
  await settled()
  await store().openConversation('c1')
  expect(stored.c1?.map(({ content }) => content)).toEqual(['What is open?', 'Three things.'])
})

test('a turn always ends with an answer: a failure in plain words, a stop as a stop', async () => {
  useChatStore.setState({ activeConversationId: 'c1' })
  const failed = store().send(null, 'One', 'c1')
  await settled()
  say('error', { ok: false, error: 'The key was refused (HTTP 401 invalid_x).' })
  await failed
  const stopped = store().send(null, 'Two', 'c1')
  store().cancelSend('c1')
  await stopped
  expect(requests()).toHaveLength(1)
  void store().send(null, 'Three', 'c1')
  await settled()
  expect(requests()[1]?.messages.map(({ content }) => content)).toEqual(['One', 'Two', 'Three'])
  say('complete', answer('Fine.'))
  await settled()
  const failures = ['user: One', 'assistant: The key was refused.', 'user: Two', 'assistant: Stopped.']
  expect(texts('c1')).toEqual([...failures, 'user: Three', 'assistant: Fine.'])
  const times = store()
    .getMessages('c1')
    .map(({ ts }) => ts)
  expect(new Set(times).size).toBe(6)
})

test.each([
  ['Too many requests.', 'Too many requests.'],
  ['JSON undefined', 'The on-device model could not write an answer this time. Nothing was sent anywhere. Try again or rephrase it.'],
  ['It stopped. The kv cache overflowed. Try again.', 'It stopped. Try again.'],
])('the failure %j reads %j', (error, said) => expect(humaniseChatError(error)).toBe(said))

test('what is read aloud ends with a sentence', () => {
  expect(toSpeechText('# Hi\n- **a** `b` [1] [site](https://x.y) https://z\n```js\nx\n```')).toBe('Hi a b site a link (code omitted)')
  expect(toSpeechText(`${'a'.repeat(300)}. ${'b'.repeat(700)}`)).toBe(`${'a'.repeat(300)}.`)
  expect(toSpeechText('a'.repeat(1000))).toBe(`${'a'.repeat(420)}…`)
})
