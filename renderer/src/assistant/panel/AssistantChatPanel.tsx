// A conversation with the assistant: its messages, its question, and the composer.
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { pageZoom } from '../../lib/kit/place.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { TurnTrace } from '../answer/TurnTrace.tsx'
import { ChatComposer } from '../composer/ChatComposer.tsx'
import { type ChatMessage, type SendExtras, useChatStore } from '../store/chatStore.ts'
import { useAssistantPanelStore } from '../store/panelStore.ts'
import { ConversationList } from './ConversationList.tsx'
import { useAssistantContext } from './context.ts'
import styles from './panel.module.css'
import { QuestionCard } from './QuestionCard.tsx'
import { AssistantTurn, UserTurn } from './Turns.tsx'

const none: readonly ChatMessage[] = []
/** So many of a long conversation are drawn at first; earlier ones follow when the user goes up to them. */
const FIRST = 30
const NEAR_END = 60
const EDGE = 8

/** The last line, or the first one where nothing has been said yet; but cards that follow an answer never push it and the first of them out of sight. */
function endOf(talk: HTMLElement): number {
  if (talk.querySelector('[data-welcome]')) return 0
  const answer = [...talk.querySelectorAll<HTMLElement>('[data-testid="assistant-answer"]')].at(-1)
  const card = answer?.querySelector('[data-testid="proposal-card"]')
  if (!answer || !card) return talk.scrollHeight
  const topOf = (element: Element) => (element.getBoundingClientRect().top - talk.getBoundingClientRect().top) / pageZoom() + talk.scrollTop
  return Math.min(talk.scrollHeight, Math.max(topOf(answer) - EDGE, topOf(card) - talk.clientHeight / 2))
}

export interface AssistantChatPanelProps {
  /** False while another tab covers it. */
  isShown?: boolean
  /** The list of conversations stands beside it. */
  rail?: boolean
}

/** Nothing brings a conversation back, and its button stands right beside the one that opens it. */
async function askToDelete(id: string) {
  const { conversations, deleteConversation } = useChatStore.getState()
  const title = conversations.find((meta) => meta.id === id)?.title || 'Untitled conversation'
  const body = 'Its messages go for good. What they made or changed in your workspace stays.'
  if (await askToConfirm({ title: `Delete “${title}”?`, body, confirmLabel: 'Delete', danger: true })) await deleteConversation(id)
}

export function AssistantChatPanel({ isShown = true, rail = false }: AssistantChatPanelProps) {
  const context = useAssistantContext()
  const key = useChatStore((state) => state.conversationKey())
  const messages = useChatStore((state) => state.messagesByTask[key] ?? none)
  const sending = useChatStore((state) => state.sendingByThread[key] === true)
  const liveTrace = useChatStore((state) => state.liveTraceByThread[key])
  const conversations = useChatStore((state) => state.conversations)
  const listFailed = useChatStore((state) => state.listFailed)
  const activeId = useChatStore((state) => state.activeConversationId)
  const { historyOpen, setHistoryOpen } = useAssistantPanelStore()
  const [firstTs, setFirstTs] = useState<number | null>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const inner = useRef<HTMLDivElement>(null)
  const follows = useRef(true)
  /** What was last followed: text that has come since, or room that has gone, is not the user going up. */
  const seen = useRef({ height: 0, room: 0 })

  const firstAt = messages.findIndex(({ ts }) => ts === firstTs)
  const start = firstAt < 0 ? Math.max(0, messages.length - FIRST) : firstAt
  const showFrom = (at: number) => setFirstTs(messages[at]?.ts ?? null)
  // The first message that is drawn stays the first: if one went away above, the view would jump with every new one below.
  useLayoutEffect(() => {
    if (firstAt < 0 && messages.length) showFrom(start)
  })

  const last = messages.at(-1)
  const question = useChatStore((state) => (last?.role === 'assistant' ? state.questionByMessage[last.ts] : undefined))
  const desk = context.serverTaskId

  useEffect(() => {
    const { checkApiKey, refreshConversations } = useChatStore.getState()
    void checkApiKey()
    void refreshConversations()
  }, [])

  // A desk brings its own conversation along, unless an answer is on its way here.
  const shownDesk = context.kind === 'desk' || context.kind === 'widget' ? desk : null
  useEffect(() => {
    const store = useChatStore.getState()
    const thread = store.conversationKey()
    if (!shownDesk || !isShown || rail || store.isSending(thread) || store.draftDocByThread[thread]) return
    void store.defaultToDeskConversation(shownDesk)
  }, [shownDesk, isShown, rail])

  const send = useCallback(
    (text: string, extras?: SendExtras) => {
      follows.current = true
      const store = useChatStore.getState()
      const thread = store.conversationKey()
      if (store.isSending(thread)) return
      if (!store.activeConversationId) {
        const { kind, label, title, icon, key: place } = context
        store.setPendingContext({ kind, label, title, icon, key: place })
      }
      void store.send(desk, text, thread, extras)
    },
    [context, desk],
  )
  const retry = useCallback(
    (ts: number) => {
      const store = useChatStore.getState()
      const thread = store.conversationKey()
      const all = store.getMessages(thread)
      const at = all.findIndex((message) => message.ts === ts)
      const asked = all.findLastIndex((message, index) => index < at && message.role === 'user')
      const question = all[asked]
      if (!question || store.isSending(thread)) return
      const extras = store.extrasByMessage[question.ts]
      store.rewindTo(thread, asked)
      send(question.content, extras)
    },
    [send],
  )

  // A conversation opens at its end and stays there while it grows, unless the user has gone up to read.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation begins anew
  useLayoutEffect(() => {
    follows.current = true
    setFirstTs(null)
    const own = scroller.current
    if (own) own.scrollTop = endOf(own)
  }, [key, isShown])
  useEffect(() => {
    const own = scroller.current
    if (!own || !inner.current) return
    const observer = new ResizeObserver(() => {
      seen.current = { height: own.scrollHeight, room: own.clientHeight }
      if (follows.current) own.scrollTop = endOf(own)
    })
    observer.observe(inner.current)
    // A question with choices, or a long draft, takes room from it.
    observer.observe(own)
    return () => observer.disconnect()
  }, [])
  const onScroll = () => {
    const own = scroller.current
    if (!own) return
    const { height, room } = seen.current
    follows.current = Math.min(height, own.scrollHeight) - own.scrollTop - Math.max(room, own.clientHeight) < NEAR_END
    if (own.scrollTop < 400 && start > 0) showFrom(Math.max(0, start - FIRST))
  }

  const shown = messages.slice(start)
  const isAnswering = sending && last?.role === 'assistant'
  const list = (variant: 'rail' | 'overlay') => (
    <ConversationList
      variant={variant}
      conversations={conversations}
      failed={listFailed}
      activeId={activeId}
      onClose={variant === 'overlay' ? () => setHistoryOpen(false) : undefined}
      onOpen={(id) => {
        void useChatStore.getState().openConversation(id)
        setHistoryOpen(false)
      }}
      onNew={() => {
        useChatStore.getState().newConversation()
        setHistoryOpen(false)
        useAssistantPanelStore.getState().focusComposer()
      }}
      onDelete={(id) => void askToDelete(id)}
    />
  )
  return (
    <div className={styles.pane} data-testid="assistant-chat">
      {rail && list('rail')}
      <div className={styles.conversation}>
        {!rail && historyOpen && isShown && list('overlay')}
        <div ref={scroller} className={styles.talk} onScroll={onScroll}>
          <div ref={inner} className={styles.turns}>
            {!messages.length && (
              <div className={styles.welcome} data-welcome>
                <p>{context.intro}</p>
                {context.suggestions.map(({ icon, text }) => (
                  <button
                    key={text}
                    type="button"
                    onClick={() => {
                      // An unfinished sentence is for the user to finish, and one that nobody can answer waits in the field.
                      const isWhole = !text.endsWith('…')
                      if (isWhole && useChatStore.getState().hasApiKey !== false) return send(text)
                      const words = isWhole ? text : `${text.slice(0, -1)} `
                      const start = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: words }] }] }
                      useChatStore.getState().setThreadDraft(key, start)
                      useAssistantPanelStore.getState().focusComposer()
                    }}
                  >
                    <SymbolIcon name={icon} size={16} />
                    {text}
                  </button>
                ))}
              </div>
            )}
            {shown.map((message, at) =>
              message.role === 'user' ? (
                <UserTurn key={message.ts} message={message} />
              ) : (
                <AssistantTurn
                  key={message.ts}
                  message={message}
                  isLive={isAnswering && message === last}
                  isLast={message === last}
                  threadSending={sending}
                  isShown={isShown}
                  activeTaskId={desk}
                  onSay={send}
                  onRetry={messages[start + at - 1]?.role === 'user' ? retry : undefined}
                />
              ),
            )}
            {liveTrace && !isAnswering && <TurnTrace key={liveTrace.startedAt} trace={liveTrace} />}
          </div>
        </div>
        {question && last && (
          <QuestionCard
            key={last.ts}
            docked
            question={question}
            disabled={sending}
            onAnswer={send}
            onDismiss={() => useChatStore.getState().dismissQuestion(last.ts)}
          />
        )}
        <ChatComposer context={context} onSend={send} />
      </div>
    </div>
  )
}
