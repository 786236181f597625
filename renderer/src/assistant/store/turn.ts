// One turn of a conversation, driven from the window: the question shows at once, the answer grows as it arrives, both are kept.
import type {
  ChatAttachment,
  ChatMessageDraft,
  ChatRequest,
  ChatResponse,
  MentionReport,
  TurnTrace,
} from '../../../../shared/assistant/types.ts'
import { api } from '../../lib/api/index.ts'
import { recordTrail } from '../../lib/storeKit/trail.ts'
import { useOrgStore, whenActive } from '../../lib/stores/organisations.ts'
import { parseFocusCapture, useCompletionOfferStore } from '../../workItems/index.ts'
import { askedNow } from '../apply/onDesk.ts'
import { noteArrivals } from '../cards/autonomy.ts'
import { humaniseChatError } from './chatError.ts'
import {
  type ChatMessage,
  type ChatState,
  DEFAULT_THREAD_KEY,
  type GetChat,
  mentionKey,
  nextTs,
  PENDING_THREAD_KEY,
  type SendExtras,
  type SetChat,
  without,
} from './chatState.ts'
import { type Creation, keepApplied, type LiveTurn } from './conversations.ts'
import { packDeskContext } from './deskContext.ts'
import { growAnswer } from './growingAnswer.ts'
import { takeMarked } from './marked.ts'
import { openContent } from './openContent.ts'
import { speakAnswer } from './speech.ts'

const FAILED = 'Something went wrong.'
const STOPPED = 'Stopped.'
const CUT_OFF = 'OmbrixDesk was closed before this answer was complete. Ask again for the rest.'

const newRequestId = () => `chat-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`
const newTrace = (): TurnTrace => ({
  status: 'running',
  startedAt: Date.now(),
  retrievedAt: null,
  retrievalMs: null,
  repliedAt: null,
  completedAt: null,
  mentions: [],
  sources: [],
  semantic: null,
  semanticCoverage: null,
  searched: null,
  poolTimings: null,
  tools: [],
  activity: null,
  error: null,
})

export function turnActions(set: SetChat, get: GetChat, creation: Creation): Pick<ChatState, 'send' | 'cancelSend'> {
  const turns = new Set<LiveTurn>()
  const setThread = (key: string, change: (messages: readonly ChatMessage[]) => readonly ChatMessage[]) =>
    set(({ messagesByTask }) => ({ messagesByTask: { ...messagesByTask, [key]: change(messagesByTask[key] ?? []) } }))
  const resolve = (reports: readonly MentionReport[]) =>
    set(({ mentionResolution }) => ({
      mentionResolution: { ...mentionResolution, ...Object.fromEntries(reports.map((report) => [mentionKey(report), report])) },
    }))
  const keep = async (conversationId: string | null, message: ChatMessageDraft) => {
    if (!conversationId) return
    try {
      const { id } = await api.aiChat.appendMessage(conversationId, message)
      // The ids are those of the conversation that is open.
      if (get().activeConversationId !== conversationId) return
      set(({ messageIdByTs }) => ({ messageIdByTs: { ...messageIdByTs, [message.ts]: id } }))
      // A card may have been applied before its message was stored.
      keepApplied(get(), message.ts)
    } catch (error) {
      console.error('[assistant] a message could not be kept', error)
    }
  }

  /** What was said before, with what each answer proposed and asked. Why an answer failed is no word of the assistant's. */
  function history(key: string): ChatRequest['messages'] {
    const { messagesByTask, proposalsByMessage, questionByMessage, traceByMessage, extrasByMessage } = get()
    const isAnswer = ({ role, content, ts }: ChatMessage) =>
      role === 'user' || (content !== STOPPED && content !== traceByMessage[ts]?.error)
    const messages = (messagesByTask[key] ?? []).filter(isAnswer)
    // Only the last pictures go along again, and those of the question itself go by themselves.
    const shown = messages.slice(0, -1).findLast(({ ts }) => extrasByMessage[ts]?.images?.length)
    return messages.map((message) => {
      const proposals = message.role === 'assistant' ? proposalsByMessage[message.ts] : undefined
      const question = questionByMessage[message.ts]
      return {
        ...message,
        ...(proposals && {
          actions: proposals.map((proposal) => ({
            kind: proposal.kind,
            ...('title' in proposal && proposal.title && { label: proposal.title }),
          })),
        }),
        ...(question && { question }),
        ...(message === shown && { images: [...(extrasByMessage[message.ts]?.images ?? [])] }),
      }
    })
  }

  /** Files of earlier messages, the latest first: a follow-up is mostly about them. */
  function earlierFiles(key: string, own: SendExtras): ChatAttachment[] {
    const { messagesByTask, extrasByMessage } = get()
    const files = (messagesByTask[key] ?? []).toReversed().flatMap(({ ts }) => extrasByMessage[ts]?.files ?? [])
    const known = new Set(own.files?.map(({ widgetId }) => widgetId))
    return files.filter(({ widgetId }) => !known.has(widgetId) && known.add(widgetId))
  }

  /** Shows the answer while it arrives, and files what came with it. */
  function follow(turn: LiveTurn, conversationId: string | null) {
    let replyTs: number | null = null
    let settled = false
    let written = ''
    const asked = askedNow()
    const { activeOrgId } = useOrgStore.getState()
    const trace = (change: (live: TurnTrace) => Partial<TurnTrace>) =>
      set(({ liveTraceByThread }) => {
        const live = liveTraceByThread[turn.key]
        return live ? { liveTraceByThread: { ...liveTraceByThread, [turn.key]: { ...live, ...change(live) } } } : {}
      })
    /** It waits here while its own organisation is not open. */
    let whole: ChatMessageDraft | null = null
    const growing =
      conversationId &&
      growAnswer(conversationId, () => {
        if (whole) return whole
        const live = get().liveTraceByThread[turn.key]
        if (replyTs === null || !live) return null
        const cut: TurnTrace = { ...live, status: 'error', activity: null, error: CUT_OFF, completedAt: Date.now() }
        return { role: 'assistant', content: written, ts: replyTs, trace: cut }
      })
    const write = (content: string) => {
      written = content
      if (growing) growing.grown()
      if (replyTs === null) {
        if (!content.trim()) return
        const ts = nextTs()
        replyTs = ts
        trace((live) => ({ repliedAt: live.repliedAt ?? Date.now() }))
        setThread(turn.key, (messages) => [...messages, { role: 'assistant', content, ts }])
        return
      }
      const own = replyTs
      setThread(turn.key, (messages) =>
        messages.map((message) => (message.ts === own && message.content !== content ? { ...message, content } : message)),
      )
    }

    async function finish(response: ChatResponse): Promise<void> {
      if (settled) return
      settled = true
      const failure = response.ok ? null : humaniseChatError(response.error || FAILED)
      if (response.ok) {
        // A final answer without words keeps those that have arrived.
        if (response.message.content.trim()) write(response.message.content)
        else if (replyTs === null && !response.proposals?.length && !response.question && !response.blocks?.length) write(STOPPED)
      } else if (replyTs === null) write(failure ?? FAILED)
      // Proposals alone are an answer too.
      if (replyTs === null) {
        const ts = nextTs()
        replyTs = ts
        setThread(turn.key, (messages) => [...messages, { role: 'assistant', content: '', ts }])
      }
      const ts: number = replyTs
      const { key } = turn
      const live = get().liveTraceByThread[key]
      const done: TurnTrace | null = live
        ? { ...live, status: failure ? 'error' : 'done', activity: null, error: failure ?? live.error, completedAt: Date.now() }
        : null
      set((state) => {
        const at = <T>(record: Readonly<Record<string, T>>, value: T | undefined | null | false) =>
          value ? { ...record, [ts]: value } : record
        const given = response.ok ? response : null
        return {
          sendingByThread: without(state.sendingByThread, key),
          liveRequestByThread: without(state.liveRequestByThread, key),
          liveTraceByThread: without(state.liveTraceByThread, key),
          traceByMessage: at(state.traceByMessage, done),
          proposalsByMessage: at(state.proposalsByMessage, given?.proposals?.length ? given.proposals : null),
          sourcesByMessage: at(state.sourcesByMessage, given?.sources?.length ? given.sources : null),
          groundingByMessage: at(state.groundingByMessage, given?.grounding),
          blocksByMessage: at(state.blocksByMessage, given?.blocks?.length ? given.blocks : null),
          questionByMessage: at(state.questionByMessage, given?.question),
        }
      })
      if (response.ok && response.proposals) noteArrivals(response.proposals, asked)
      if (response.ok && response.mentions) resolve(response.mentions)
      if (!response.ok && response.needsApiKey) set({ hasApiKey: false })
      // Taken from here and not from the thread: the user may have cut that short meanwhile.
      const content = written
      if (response.ok && content) void speakAnswer(content)
      const answer = response.ok ? response : null
      const message: ChatMessageDraft = {
        role: 'assistant',
        content,
        ts,
        ...(answer && { proposals: answer.proposals ?? [], sources: answer.sources ?? [], blocks: answer.blocks ?? [] }),
        question: answer?.question ?? null,
        grounding: answer?.grounding ?? null,
        trace: done,
      }
      whole = message
      // Conversations can only be written in their own organisation. Nobody waits in another one.
      const kept = whenActive(activeOrgId).then(() => {
        if (growing) growing.end()
        return keep(conversationId, message)
      })
      if (useOrgStore.getState().activeOrgId !== activeOrgId) return
      await kept
      if (conversationId) await get().refreshConversations()
    }
    return { trace, write, finish }
  }

  async function ask(turn: LiveTurn, request: ChatRequest, conversationId: string | null): Promise<void> {
    const { trace, write, finish } = follow(turn, conversationId)
    if (turn.stopped) return finish({ ok: true, message: { role: 'assistant', content: '', ts: Date.now() } })
    if (typeof api.chat.sendStream !== 'function') {
      console.warn('[assistant] answers cannot be streamed here')
      return finish(await api.chat.send(request).catch((error: unknown) => ({ ok: false as const, error: String(error) })))
    }
    const requestId = newRequestId()
    set(({ liveRequestByThread }) => ({ liveRequestByThread: { ...liveRequestByThread, [turn.key]: requestId } }))
    let remove = () => {}
    const last = await new Promise<ChatResponse>((done) => {
      remove = api.chat.sendStream(
        { ...request, requestId },
        {
          onMentions(mentions) {
            trace(() => ({ mentions }))
            resolve(mentions)
          },
          onSources: ({ sources, elapsedMs, semantic = null, semanticCoverage = null, searched = null, poolTimings = null }) =>
            trace(() => ({ retrievedAt: Date.now(), retrievalMs: elapsedMs, sources, semantic, semanticCoverage, searched, poolTimings })),
          onReplyDelta: write,
          onReply(text) {
            trace(() => ({ repliedAt: Date.now() }))
            write(text)
          },
          onActivity: (activity) => trace(() => ({ activity })),
          onTool: (tool) => trace(({ tools }) => ({ tools: [...tools, tool] })),
          onError: done,
          onComplete: done,
        },
      )
    })
    remove()
    await finish(last)
  }

  return {
    async send(deskId, given, givenKey, sent = {}) {
      const capture = parseFocusCapture(given)
      if (capture.mode !== 'none') {
        const { captureText } = capture
        const { activeConversationId: sourceRef } = get()
        const source = sourceRef ? { sourceType: 'chat', sourceRef } : undefined
        dispatchEvent(new CustomEvent('zv:command-new-work-item', { detail: { captureText, source } }))
        if (capture.mode === 'leading' || !capture.messageText) return
      }
      const text = capture.mode === 'none' ? given : capture.messageText
      const extras: SendExtras = { ...sent, marked: sent.marked ?? takeMarked() }
      const turn: LiveTurn = { key: givenKey ?? deskId ?? DEFAULT_THREAD_KEY }
      turns.add(turn)
      const [mode, webSearch] = [get().activeMode(), get().activeWebSearch()]
      const question: ChatMessage = { role: 'user', content: text, ts: nextTs() }
      const mentions = sent.mentions ?? get().mentions.filter((mention) => mention.conversationKey === turn.key)
      setThread(turn.key, (messages) => [...messages, question])
      set((state) => ({
        liveTraceByThread: { ...state.liveTraceByThread, [turn.key]: newTrace() },
        sendingByThread: { ...state.sendingByThread, [turn.key]: true },
        ...(mentions.length && { mentionsByMessage: { ...state.mentionsByMessage, [question.ts]: mentions } }),
        ...((extras.images?.length || extras.files?.length || extras.marked) && {
          extrasByMessage: { ...state.extrasByMessage, [question.ts]: extras },
        }),
      }))
      if (deskId) recordTrail('chat_sent', deskId, { preview: text.slice(0, 200) })

      let conversationId = turn.key === get().activeConversationId ? turn.key : null
      if (turn.key === PENDING_THREAD_KEY) conversationId = await creation.ensure(turn, { deskId, text, question })
      if (conversationId) {
        const signal = { kind: 'chat_message_sent', targetKind: 'conversation', targetRef: conversationId } as const
        void useCompletionOfferStore.getState().observe(signal)
      }
      const plain = mentions.map(({ kind, id, title, taskId }) => ({ kind, id, title, taskId }))
      const kept = keep(conversationId, { role: 'user', content: text, ts: question.ts, mentions: plain })
      const pinned = mentions.find(({ kind, taskId }) => kind === 'widget' && (!deskId || taskId === deskId))
      const open = await openContent().catch(() => null)
      const readDesk = () =>
        packDeskContext(deskId, pinned?.id).catch((error: unknown) => {
          console.warn('[assistant] the desk could not be read', error)
          return []
        })
      // Under a full page the desk is not what the question is about.
      const packed = open && !pinned ? [] : await readDesk()
      const request: ChatRequest = {
        taskId: deskId,
        messages: history(turn.key),
        open,
        ...(extras.marked && { marked: extras.marked }),
        attachments: [...(extras.files ?? []), ...packed, ...earlierFiles(turn.key, extras)],
        ...(extras.images?.length && { images: [...extras.images] }),
        supportsQuestions: true,
        includeMemory: true,
        pinnedWidgetId: pinned?.id ?? null,
        mentions: plain,
        mode,
        webSearch,
        ...(conversationId && { conversationId }),
      }
      await ask(turn, request, conversationId)
      await kept
      turns.delete(turn)
    },

    cancelSend(key = get().conversationKey()) {
      const requestId = get().liveRequestByThread[key]
      // Before the request has left there is nothing to cancel: it will not leave.
      for (const turn of turns) if (turn.key === key) turn.stopped = true
      if (requestId) api.chat.cancelStream(requestId).catch(() => {})
    },
  }
}
