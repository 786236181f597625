// The messages of a conversation, each drawn by itself: a growing answer moves none of the others.
import { memo, useCallback, useMemo, useRef, useState } from 'react'
import type { CitedSource } from '../../../../shared/assistant/types.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useOpenTextStore } from '../../lib/services/openText.ts'
import { GroundingNote, ReplyBlockView, useCitations } from '../answer/ReplyBlockView.tsx'
import { buildReplyBlocks } from '../answer/replyBlocks.ts'
import { StreamingProse } from '../answer/StreamingProse.tsx'
import { sourceTarget } from '../answer/sources.ts'
import { TurnTrace } from '../answer/TurnTrace.tsx'
import { splitTurnMentions } from '../composer/serialize.ts'
import { appliedKey, type ChatMessage, useChatStore } from '../store/chatStore.ts'
import { showCitedSource } from './openCitedSource.ts'
import styles from './panel.module.css'
import { openTurnMenu } from './turnMenu.ts'

const openSource = (source: CitedSource, claim?: string) => {
  const target = sourceTarget(source)
  if (target) showCitedSource(target, source.title, source.snippet, claim)
}

const LONG_MESSAGE = 700
const LONG_LINES = 10

export const UserTurn = memo(function UserTurn({ message }: { message: ChatMessage }) {
  const mentions = useChatStore((state) => state.mentionsByMessage[message.ts])
  const [isWhole, setWhole] = useState(false)
  const { content } = message
  // A page that was pasted must not push the answer away.
  const isLong = content.length > LONG_MESSAGE || content.split('\n').length > LONG_LINES
  const pieces = splitTurnMentions(content, mentions ?? [])
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu offers what the keyboard has elsewhere
    <div className={styles.said} data-testid="assistant-said" onContextMenu={(event) => openTurnMenu(event, { role: 'user', content })}>
      <p className={isLong && !isWhole ? styles.folded : undefined}>
        {pieces.length < 2 && pieces[0]?.type !== 'mention'
          ? message.content
          : pieces.map((piece, index) => {
              const key = index
              if (piece.type === 'text') return piece.text
              const { icon, title } = piece.mention
              return (
                <span key={key} className={styles.mention} data-tip={`${title} — referenced in this message`}>
                  <SymbolIcon name={icon} size={14} />
                  {title}
                </span>
              )
            })}
      </p>
      {isLong && (
        <button type="button" aria-expanded={isWhole} onClick={() => setWhole(!isWhole)}>
          {isWhole ? 'Show less' : 'Show all'}
        </button>
      )}
    </div>
  )
})

interface AssistantTurnProps {
  message: ChatMessage
  /** The answer is being written. */
  isLive: boolean
  isLast: boolean
  threadSending: boolean
  /** False while nobody sees it: then nothing is animated. */
  isShown: boolean
  activeTaskId: string | null
  onSay: (text: string) => void
  /** Absent where no question came before. */
  onRetry?: (ts: number) => void
}

export const AssistantTurn = memo(function AssistantTurn(props: AssistantTurnProps) {
  const { message, isLive, isLast, threadSending, isShown, activeTaskId, onSay, onRetry } = props
  const { ts, content } = message
  const proposals = useChatStore((state) => state.proposalsByMessage[ts])
  const sources = useChatStore((state) => state.sourcesByMessage[ts])
  const liveTrace = useChatStore((state) => (isLive ? state.liveTraceByThread[state.conversationKey()] : undefined))
  const blocks = useChatStore((state) => state.blocksByMessage[ts])
  const grounding = useChatStore((state) => state.groundingByMessage[ts])
  const trace = useChatStore((state) => state.traceByMessage[ts]) ?? liveTrace
  const disclosure = useChatStore((state) => state.traceDisclosureByMessage[ts])
  const allApplied = useChatStore((state) => state.appliedProposals)
  const [arrived] = useState(isLive)
  const [drained, setDrained] = useState(!isLive)
  const [copied, setCopied] = useState(false)
  const insert = useOpenTextStore((state) => state.open?.insert)

  const applied = useMemo(
    () =>
      Object.fromEntries(
        (proposals ?? []).flatMap(({ id }) => {
          const own = allApplied[appliedKey(ts, id)]
          return own ? [[id, own] as const] : []
        }),
      ),
    [proposals, allApplied, ts],
  )
  const parts = useMemo(() => buildReplyBlocks(message, proposals, sources, blocks), [message, proposals, sources, blocks])

  // The sources are there before the first word. Their numbers keep one drawing, or the whole answer would be drawn anew at its end.
  const known = useRef<readonly CitedSource[] | undefined>(undefined)
  if (!known.current?.length) known.current = liveTrace?.sources ?? sources
  const cite = useCitations(known.current, openSource)
  const streams = arrived && isShown
  const onDrained = useCallback(() => setDrained(true), [])
  const copy = async () => {
    await navigator.clipboard.writeText(content)
    setCopied(true)
  }

  const rest = streams ? parts.filter(({ type }) => type !== 'text') : parts
  return (
    <article
      className={styles.answer}
      data-testid="assistant-answer"
      data-live={isLive || undefined}
      onContextMenu={(event) =>
        openTurnMenu(event, { role: 'assistant', content, ...(onRetry && { retry: { busy: threadSending, run: () => onRetry(ts) } }) })
      }
    >
      {trace && (
        <TurnTrace
          trace={trace}
          disclosure={disclosure}
          // The user has read on: what was looked at shows at once.
          settled
          onDisclosureChange={(state) => useChatStore.getState().setTraceDisclosure(ts, state)}
          onOpenSource={openSource}
        />
      )}
      {streams && content && (
        <>
          <StreamingProse markdown={content} active={isLive} cite={cite} findings={grounding?.flagged} onDrained={onDrained} />
          {drained && <GroundingNote grounding={grounding} />}
        </>
      )}
      {(drained || !streams) &&
        rest.map((block, index) => {
          const key = `${block.type}-${index}`
          return (
            <div
              key={key}
              className={arrived ? styles.arriving : undefined}
              style={arrived ? { animationDelay: `${Math.min(index * 35, 350)}ms` } : undefined}
            >
              <ReplyBlockView
                block={block}
                activeTaskId={activeTaskId}
                appliedProposals={applied}
                onApplied={(id, record) => useChatStore.getState().markProposalApplied(ts, id, record)}
                onUnapplied={(id) => useChatStore.getState().forgetApplied(ts, id)}
                onConsumeProposal={(id) => useChatStore.getState().consumeProposal(ts, id)}
                onOpenSource={openSource}
                citedSources={sources}
                uiEnabled={isLast && !threadSending}
                onUiSubmit={onSay}
                grounding={grounding}
              />
            </div>
          )
        })}
      {!(isLast && threadSending) && content && (
        <footer className={styles.actions}>
          <IconButton
            small
            icon={copied ? 'check' : 'content_copy'}
            label="Copy this reply"
            onClick={() => void copy()}
            onPointerLeave={() => setCopied(false)}
          />
          {onRetry && (
            <IconButton
              small
              icon="refresh"
              label="Ask again"
              data-tip="Ask again — regenerate this reply"
              disabled={threadSending}
              onClick={() => onRetry(ts)}
            />
          )}
          {insert && trace?.error !== content && (
            <IconButton small icon="post_add" label="Insert this into the document" onClick={() => insert(content)} />
          )}
        </footer>
      )}
    </article>
  )
})
