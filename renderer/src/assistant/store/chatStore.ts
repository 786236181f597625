// The conversations with the assistant as the window knows them. Whatever shows or changes one goes through here.

import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { onFlush } from '../../lib/link/flush.ts'
import { SavePause } from '../../lib/savePause.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { readStored, writeStored } from '../../lib/storeKit/stored.ts'
import {
  appliedKey,
  type ChatMessage,
  type ChatState,
  DEFAULT_THREAD_KEY,
  forgetMessages,
  MAX_THREAD_MENTIONS,
  mentionKey,
  nextTs,
  PENDING_THREAD_KEY,
  without,
} from './chatState.ts'
import { conversationActions, conversationCreation, keepApplied, preferredWebSearch } from './conversations.ts'
import { turnActions } from './turn.ts'

export * from './chatState.ts'

const noMessages: readonly ChatMessage[] = []
const noProposals: ReturnType<ChatState['getProposals']> = []
const HALF_AN_HOUR = 1_800_000
const NO_KEY_FOR_RECAP = '“What was I doing?” needs an AI key or a model on this device. Open Settings → AI to add one.'
const NO_RECAP = "Couldn't summarize — try again in a moment."

const DRAFTS_KEY = 'zv.assistant.drafts'
function readDrafts(): ChatState['draftDocByThread'] {
  const stored = readStored(DRAFTS_KEY)
  return isObject(stored)
    ? (Object.fromEntries(Object.entries(stored).filter(([, tree]) => isObject(tree))) as ChatState['draftDocByThread'])
    : {}
}

export const useChatStore = createWindowStore<ChatState>((set, get) => {
  const creation = conversationCreation(set, get)
  return {
    messagesByTask: {},
    proposalsByMessage: {},
    appliedProposals: {},
    sourcesByMessage: {},
    groundingByMessage: {},
    blocksByMessage: {},
    liveTraceByThread: {},
    traceByMessage: {},
    traceDisclosureByMessage: {},
    questionByMessage: {},
    mentions: [],
    mentionResolution: {},
    mentionsByMessage: {},
    extrasByMessage: {},
    draftDocByThread: readDrafts(),
    activeConversationId: null,
    conversations: [],
    listFailed: false,
    creatingConversation: false,
    messageIdByTs: {},
    pendingContext: null,
    pendingMode: 'chat',
    pendingWebSearch: preferredWebSearch(),
    sendingByThread: {},
    liveRequestByThread: {},
    hasApiKey: null,
    recapping: false,

    ...conversationActions(set, get, creation),
    ...turnActions(set, get, creation),

    conversationKey: () => get().activeConversationId ?? PENDING_THREAD_KEY,
    activeMode() {
      const { activeConversationId, conversations, pendingMode } = get()
      return activeConversationId ? (conversations.find(({ id }) => id === activeConversationId)?.mode ?? 'chat') : pendingMode
    },
    activeWebSearch() {
      const { activeConversationId, conversations, pendingWebSearch } = get()
      return activeConversationId ? (conversations.find(({ id }) => id === activeConversationId)?.webSearch ?? false) : pendingWebSearch
    },
    isSending: (key) => get().sendingByThread[key] === true,
    isAnySending: () => Object.keys(get().sendingByThread).length > 0,
    getMessages: (key = DEFAULT_THREAD_KEY) => get().messagesByTask[key] ?? noMessages,
    getProposals: (ts) => get().proposalsByMessage[ts] ?? noProposals,
    setTraceDisclosure: (ts, state) =>
      set(({ traceDisclosureByMessage }) => ({ traceDisclosureByMessage: { ...traceDisclosureByMessage, [ts]: state } })),
    dismissQuestion: (ts) => set(({ questionByMessage }) => ({ questionByMessage: without(questionByMessage, String(ts)) })),
    setThreadDraft: (key, document) =>
      set(({ draftDocByThread }) => ({
        draftDocByThread: document ? { ...draftDocByThread, [key]: document } : without(draftDocByThread, key),
      })),
    setPendingContext: (pendingContext) => set({ pendingContext }),

    addMentionRef(mention) {
      const own = get().mentions.filter(({ conversationKey }) => conversationKey === mention.conversationKey)
      if (own.some((one) => mentionKey(one) === mentionKey(mention))) return { added: false, rejectedForCap: false }
      if (own.length >= MAX_THREAD_MENTIONS) return { added: false, rejectedForCap: true }
      set(({ mentions }) => ({ mentions: [...mentions, mention] }))
      return { added: true, rejectedForCap: false }
    },
    removeMentionRef: (key, mention) =>
      set(({ mentions }) => ({
        mentions: mentions.filter((one) => one.conversationKey !== key || mentionKey(one) !== mentionKey(mention)),
      })),

    async checkApiKey() {
      const hasApiKey = await api.chat.hasApiKey().catch(() => get().hasApiKey ?? true)
      set({ hasApiKey })
      return hasApiKey
    },

    pushAssistantMessage(key, content, isKept = false) {
      const thread = key ?? DEFAULT_THREAD_KEY
      const message: ChatMessage = { role: 'assistant', content, ts: nextTs() }
      set(({ messagesByTask }) => ({ messagesByTask: { ...messagesByTask, [thread]: [...(messagesByTask[thread] ?? []), message] } }))
      // A conversation that is not stored yet keeps what was said before its first question.
      if (!isKept || thread === DEFAULT_THREAD_KEY || thread === PENDING_THREAD_KEY) return
      api.aiChat.appendMessage(thread, message).catch((error) => console.error('[assistant] a message was not kept', error))
    },
    consumeProposal: (ts, proposalId) =>
      set(({ proposalsByMessage, appliedProposals }) => {
        const left = (proposalsByMessage[ts] ?? []).filter(({ id }) => id !== proposalId)
        return {
          proposalsByMessage: left.length ? { ...proposalsByMessage, [ts]: left } : without(proposalsByMessage, String(ts)),
          appliedProposals: without(appliedProposals, appliedKey(ts, proposalId)),
        }
      }),

    markProposalApplied(ts, proposalId, record) {
      set(({ appliedProposals }) => ({ appliedProposals: { ...appliedProposals, [appliedKey(ts, proposalId)]: record } }))
      const { activeConversationId, proposalsByMessage } = get()
      const kind = proposalsByMessage[ts]?.find(({ id }) => id === proposalId)?.kind
      const desk = record.target?.kind === 'task' && (kind === 'create-task' || kind === 'update-task') ? record.target.id : null
      if (desk && activeConversationId) void get().linkDesk(activeConversationId, desk)
      keepApplied(get(), ts)
    },

    forgetApplied(ts, proposalId) {
      set(({ appliedProposals }) => ({ appliedProposals: without(appliedProposals, appliedKey(ts, proposalId)) }))
      keepApplied(get(), ts, true)
    },

    rewindTo(key, index) {
      const messages = get().messagesByTask[key] ?? []
      const at = Math.max(0, index)
      if (at >= messages.length) return
      set((state) => ({
        ...forgetMessages(state, messages.slice(at)),
        messagesByTask: { ...state.messagesByTask, [key]: messages.slice(0, at) },
        liveTraceByThread: without(state.liveTraceByThread, key),
      }))
    },
    clear: (key = DEFAULT_THREAD_KEY) =>
      set((state) => ({
        ...forgetMessages(state, state.messagesByTask[key] ?? []),
        messagesByTask: without(state.messagesByTask, key),
        liveTraceByThread: without(state.liveTraceByThread, key),
        draftDocByThread: without(state.draftDocByThread, key),
        mentions: state.mentions.filter(({ conversationKey }) => conversationKey !== key),
      })),

    async recap(deskId) {
      if (get().recapping) return
      // Where the user is looking: a conversation of the desk's own would stay unseen.
      const key = get().conversationKey()
      const say = (text: string, isKept = false) => get().pushAssistantMessage(key, text, isKept)
      if (get().hasApiKey === false && !(await get().checkApiKey())) return say(NO_KEY_FOR_RECAP)
      set({ recapping: true })
      try {
        const answer = (await api.trail.summarize(deskId, Date.now() - HALF_AN_HOUR)) as {
          ok?: boolean
          summary?: string
          eventCount?: number
          error?: string
        }
        const { eventCount } = answer
        const from = eventCount ? `_(from ${eventCount} events in the last 30 min)_\n\n` : ''
        if (answer.ok && answer.summary) say(from + answer.summary, true)
        else say(answer.error || NO_RECAP)
      } catch (error) {
        console.error('[assistant] the last half hour could not be told', error)
        say(NO_RECAP)
      } finally {
        set({ recapping: false })
      }
    },

    async sendProactiveWelcome(deskId) {
      const key = get().conversationKey()
      if (get().hasApiKey === false || get().messagesByTask[key]?.length) return
      const answer = await api.chat.proactiveWelcome(deskId).catch(() => null)
      if (answer?.ok && answer.message.content && !get().messagesByTask[key]?.length)
        get().pushAssistantMessage(key, answer.message.content)
    },
  }
})
// What was typed and not sent is there again after a restart.
const saveDrafts = () => writeStored(DRAFTS_KEY, useChatStore.getState().draftDocByThread)
const pause = new SavePause(saveDrafts)
useChatStore.subscribe((state, before) => {
  if (state.draftDocByThread === before.draftDocByThread) return
  pause.touch()
})
onFlush(saveDrafts)

Object.assign(globalThis, { __zvChat: useChatStore })
