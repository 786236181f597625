// Stored conversations: begun with their first message, opened again, linked to the desks they changed.
import type {
  ChatConversationMeta,
  StoredChatMessage,
  StoredConversation,
  ThreadMention,
  TurnTrace,
} from '../../../../shared/assistant/types.ts'
import { cutText } from '../../../../shared/cutText.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import { humaniseChatError } from './chatError.ts'
import {
  appliedKey,
  type ChatMessage,
  type ChatState,
  followTs,
  type GetChat,
  PENDING_THREAD_KEY,
  type SetChat,
  without,
} from './chatState.ts'
import { forgetCutOffAnswer, takeCutOffAnswer } from './growingAnswer.ts'
import { useAssistantPanelStore } from './panelStore.ts'

/** The thread of a running turn. It changes its key when its conversation gets stored. */
export interface LiveTurn {
  key: string
  stopped?: boolean
}

const WEB_SEARCH_KEY = 'zv.assistant.webSearch'
export const preferredWebSearch = () => readStored(WEB_SEARCH_KEY) === true
const TITLE = 60

export interface Creation {
  /** The conversation of the pending thread, which the turn then belongs to; null when it could not be made. */
  ensure(turn: LiveTurn, first: { deskId: string | null; text: string; question: ChatMessage }): Promise<string | null>
  /** The user turns to another conversation while this one is still being made: it goes on by itself. */
  leave(): void
}

/** Everything kept under a thread's key, under another one. */
function rekeyed(state: ChatState, from: string, to: string): Partial<ChatState> {
  const move = <T>(record: Readonly<Record<string, T>>) => {
    const value = record[from]
    return value === undefined ? record : { ...without(record, from), [to]: value }
  }
  return {
    messagesByTask: move(state.messagesByTask),
    liveTraceByThread: move(state.liveTraceByThread),
    draftDocByThread: move(state.draftDocByThread),
    sendingByThread: move(state.sendingByThread),
    liveRequestByThread: move(state.liveRequestByThread),
    mentions: state.mentions.map((mention) => (mention.conversationKey === from ? { ...mention, conversationKey: to } : mention)),
  }
}

export function conversationCreation(set: SetChat, get: GetChat): Creation {
  let running: { key: string; turns: LiveTurn[]; made: Promise<string | null> } | null = null
  let left = 0

  async function make(own: { key: string; turns: LiveTurn[] }, deskId: string | null, text: string): Promise<string | null> {
    const { pendingContext: context, pendingMode: mode, pendingWebSearch: webSearch } = get()
    try {
      const meta = await api.aiChat.createConversation({ taskId: deskId, title: cutText(text, TITLE), context, mode, webSearch })
      const isShown = own.key === PENDING_THREAD_KEY && get().activeConversationId === null
      for (const turn of own.turns) turn.key = meta.id
      set((state) => ({
        ...rekeyed(state, own.key, meta.id),
        conversations: [meta, ...state.conversations.filter(({ id }) => id !== meta.id)],
        ...(isShown && { activeConversationId: meta.id, messageIdByTs: {}, pendingContext: null }),
      }))
      return meta.id
    } catch (error) {
      console.error('[assistant] could not create conversation (continuing unsaved)', error)
      return null
    }
  }

  /** What was said before anything could be kept. */
  async function keepEarlier(id: string, until: number) {
    const earlier = (get().messagesByTask[id] ?? []).filter(({ ts }) => ts < until)
    for (const { role, content, ts } of earlier) await api.aiChat.appendMessage(id, { role, content, ts }).catch(() => {})
  }

  return {
    async ensure(turn, { deskId, text, question }) {
      if (running) {
        running.turns.push(turn)
        return running.made
      }
      const own = { key: PENDING_THREAD_KEY, turns: [turn] }
      set({ creatingConversation: true })
      const made = make(own, deskId, text).then(async (id) => {
        if (id) await keepEarlier(id, question.ts)
        return id
      })
      running = Object.assign(own, { made })
      const id = await made
      running = null
      set({ creatingConversation: false })
      return id
    },
    leave() {
      const isSending = get().sendingByThread[PENDING_THREAD_KEY]
      if (!running && !isSending) return
      const key = `${PENDING_THREAD_KEY}-${++left}`
      set((state) => rekeyed(state, PENDING_THREAD_KEY, key))
      if (!running) return
      running.key = key
      for (const turn of running.turns) turn.key = key
    },
  }
}

const isTrace = (value: unknown): value is TurnTrace => isObject(value) && Array.isArray(value.tools) && Array.isArray(value.sources)

/** Each map of the store, filled with what the messages carry. */
function readMessages(state: ChatState, id: string, stored: readonly StoredChatMessage[]): Partial<ChatState> {
  const next = {
    messageIdByTs: {} as Record<string, string>,
    proposalsByMessage: { ...state.proposalsByMessage },
    appliedProposals: { ...state.appliedProposals },
    sourcesByMessage: { ...state.sourcesByMessage },
    groundingByMessage: { ...state.groundingByMessage },
    blocksByMessage: { ...state.blocksByMessage },
    questionByMessage: { ...state.questionByMessage },
    traceByMessage: { ...state.traceByMessage },
    traceDisclosureByMessage: { ...state.traceDisclosureByMessage },
    mentionsByMessage: { ...state.mentionsByMessage },
  }
  for (const message of stored) {
    const { ts } = message
    next.messageIdByTs[ts] = message.id
    if (message.proposals.length) next.proposalsByMessage[ts] = message.proposals
    for (const [proposalId, applied] of Object.entries(message.applied)) next.appliedProposals[appliedKey(ts, proposalId)] = applied
    if (message.sources.length) next.sourcesByMessage[ts] = message.sources
    if (message.grounding) next.groundingByMessage[ts] = message.grounding
    if (message.blocks.length) next.blocksByMessage[ts] = message.blocks
    if (message.question) next.questionByMessage[ts] = message.question
    if (isTrace(message.trace)) {
      next.traceByMessage[ts] = message.trace
      next.traceDisclosureByMessage[ts] ??= 'closed'
    }
    if (message.mentions.length) {
      next.mentionsByMessage[ts] = message.mentions.map(
        (mention): ThreadMention => ({ ...mention, icon: 'attachment', conversationKey: id }),
      )
    }
  }
  return next
}

function toMessage({ role, content, ts, trace }: StoredChatMessage): ChatMessage {
  const isFailure = role === 'assistant' && isTrace(trace) && trace.error === content
  return { role: role === 'user' ? 'user' : 'assistant', content: isFailure ? humaniseChatError(content) : content, ts }
}

/** What was applied of a message belongs to the stored conversation too. */
export function keepApplied(state: ChatState, ts: number, alsoNone = false) {
  const { activeConversationId, messageIdByTs, proposalsByMessage, appliedProposals } = state
  const messageId = messageIdByTs[ts]
  const applied = (proposalsByMessage[ts] ?? []).flatMap(({ id }) => {
    const own = appliedProposals[appliedKey(ts, id)]
    return own ? [[id, own] as const] : []
  })
  if (activeConversationId && messageId && (applied.length || alsoNone))
    api.aiChat.setMessageApplied(activeConversationId, messageId, Object.fromEntries(applied)).catch(() => {})
}

type Actions = Pick<
  ChatState,
  | 'setMode'
  | 'setWebSearch'
  | 'refreshConversations'
  | 'newConversation'
  | 'openConversation'
  | 'deleteConversation'
  | 'linkDesk'
  | 'defaultToDeskConversation'
  | 'openDeskConversation'
>

export function conversationActions(set: SetChat, get: GetChat, creation: Creation): Actions {
  const patchMeta = (id: string, patch: Partial<ChatConversationMeta>) =>
    set(({ conversations }) => ({ conversations: conversations.map((meta) => (meta.id === id ? { ...meta, ...patch } : meta)) }))
  const quietly = (work: Promise<unknown>) => work.catch(() => {})
  const failed = (text: string) => showNotice({ text, icon: 'error' }, 8000)
  /** The newest one linked to the desk. */
  const ofDesk = async (deskId: string) => {
    if (!get().conversations.length) await get().refreshConversations()
    return get().conversations.find(({ taskId, linkedDesks }) => linkedDesks.includes(deskId) || taskId === deskId) ?? null
  }
  let asked = 0

  return {
    setMode(mode) {
      const id = get().activeConversationId
      if (!id) return set({ pendingMode: mode })
      patchMeta(id, { mode })
      void quietly(api.aiChat.setConversationMode(id, mode))
    },
    setWebSearch(on) {
      writeStored(WEB_SEARCH_KEY, on)
      const id = get().activeConversationId
      if (!id) return set({ pendingWebSearch: on })
      patchMeta(id, { webSearch: on })
      void quietly(api.aiChat.setConversationWebSearch(id, on))
    },
    async refreshConversations() {
      try {
        set({ conversations: await api.aiChat.listConversations(), listFailed: false })
      } catch (error) {
        console.warn('[assistant] the conversations could not be listed', error)
        set({ listFailed: true })
      }
    },

    newConversation() {
      asked++
      creation.leave()
      set((state) => ({
        messagesByTask: without(state.messagesByTask, PENDING_THREAD_KEY),
        liveTraceByThread: without(state.liveTraceByThread, PENDING_THREAD_KEY),
        // What is half written there is still wanted, with what it mentions.
        mentions: state.mentions.filter(
          ({ conversationKey }) => conversationKey !== PENDING_THREAD_KEY || state.draftDocByThread[PENDING_THREAD_KEY],
        ),
        activeConversationId: null,
        messageIdByTs: {},
        pendingContext: null,
        pendingMode: 'chat',
        pendingWebSearch: preferredWebSearch(),
      }))
    },

    async openConversation(id) {
      const own = ++asked
      let stored: StoredConversation | null
      try {
        if (!get().sendingByThread[id]) await takeCutOffAnswer(id)
        stored = await api.aiChat.getConversation(id)
      } catch (error) {
        console.error('[assistant] getConversation failed for', id, error)
        return failed('This conversation could not be read. It is still there: open it again.')
      }
      // The user may have chosen another one meanwhile.
      if (own !== asked) return
      if (!stored) return failed('This conversation is no longer there.')
      const { meta, messages } = stored
      for (const { ts } of messages) followTs(ts)
      set((state) => {
        const known = state.conversations.some((one) => one.id === id)
        return {
          ...readMessages(state, id, messages),
          // An answer on its way is written into the thread as it is.
          ...(!state.sendingByThread[id] && { messagesByTask: { ...state.messagesByTask, [id]: messages.map(toMessage) } }),
          conversations: known ? state.conversations : [meta, ...state.conversations],
          activeConversationId: id,
          pendingContext: null,
        }
      })
    },

    async deleteConversation(id) {
      try {
        await api.aiChat.deleteConversation(id)
      } catch (error) {
        console.error('[assistant] deleteConversation failed for', id, error)
        return failed('This conversation could not be deleted.')
      }
      forgetCutOffAnswer(id)
      set(({ draftDocByThread }) => ({ draftDocByThread: without(draftDocByThread, id) }))
      if (get().activeConversationId === id) get().newConversation()
      await get().refreshConversations()
    },

    async linkDesk(id, deskId, primary = false) {
      const linked = get().conversations.find((meta) => meta.id === id)?.linkedDesks ?? []
      const others = linked.filter((desk) => desk !== deskId)
      patchMeta(id, { linkedDesks: primary ? [deskId, ...others] : linked.includes(deskId) ? linked : [...linked, deskId] })
      await quietly(api.aiChat.linkDesk(id, deskId, primary))
      await get().refreshConversations()
    },

    async defaultToDeskConversation(deskId) {
      const found = await ofDesk(deskId)
      const { activeConversationId, conversations, messagesByTask } = get()
      if (!found || found.id === activeConversationId) return false
      const active = conversations.find(({ id }) => id === activeConversationId)
      if (active?.linkedDesks.includes(deskId)) return false
      if (!activeConversationId && messagesByTask[PENDING_THREAD_KEY]?.length) return false
      await get().openConversation(found.id)
      return true
    },
    async openDeskConversation(deskId) {
      const found = await ofDesk(deskId)
      if (!found) return false
      if (found.id !== get().activeConversationId) await get().openConversation(found.id)
      const { setTab, openPanel } = useAssistantPanelStore.getState()
      setTab('chat')
      openPanel()
      return true
    },
  }
}
