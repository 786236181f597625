// One part of an answer: its text with the sources it cites, small controls, or proposed actions.
import { type ReactNode, useMemo } from 'react'
import type { AppliedProposal, ChatGrounding, CitedSource } from '../../../../shared/assistant/types.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { ProposalCardList } from '../cards/ProposalCardList.tsx'
import { pinItemsOf } from '../overlay/pinSource.ts'
import styles from './answer.module.css'
import { claimBefore } from './citations.ts'
import { groundingNote } from './grounding.ts'
import { Prose, type ProseStyle } from './markdown/Prose.tsx'
import type { ReplyBlock } from './replyBlocks.ts'
import { sourceTarget } from './sources.ts'
import { UiBlockView } from './UiBlockView.tsx'

/** `claim`: what the answer says there. */
export type OpenSource = (source: CitedSource, claim?: string) => void

export interface ReplyBlockViewProps {
  block: ReplyBlock
  activeTaskId: string | null
  /** By proposal id. */
  appliedProposals?: Readonly<Record<string, AppliedProposal>>
  onApplied?: (id: string, applied: AppliedProposal) => void
  onUnapplied?: (id: string) => void
  onConsumeProposal: (id: string) => void
  onOpenSource?: OpenSource
  citedSources?: readonly CitedSource[]
  uiEnabled: boolean
  onUiSubmit?: (text: string) => void
  grounding?: ChatGrounding | null
}

const canOpen = (source: CitedSource, open: unknown) => !!open && sourceTarget(source) !== null

/** How the numbers of an answer's sources are drawn. */
export function useCitations(sources: readonly CitedSource[] | undefined, onOpen?: OpenSource): (n: string) => ReactNode {
  return useMemo(
    () => (n) => {
      const source = sources?.find((one) => String(one.n) === n)
      return source && onOpen && canOpen(source, onOpen) ? (
        <button
          type="button"
          className={styles.cite}
          data-citation={n}
          data-tip={`Open ${source.title}`}
          onClick={({ currentTarget }) => onOpen(source, claimBefore(currentTarget))}
        >
          {n}
        </button>
      ) : (
        <span className={styles.cite} data-citation={n} data-tip={source?.title ?? `Source ${n}`}>
          {n}
        </span>
      )
    },
    [sources, onOpen],
  )
}

export function GroundingNote({ grounding }: { grounding: Pick<ChatGrounding, 'repaired' | 'flagged'> | null | undefined }) {
  const said = groundingNote(grounding)
  return (
    said && (
      <p className={styles.grounding} role="note">
        <SymbolIcon name="fact_check" size={14} />
        {said}
      </p>
    )
  )
}

interface GroundedAnswerTextProps {
  text: string
  grounding?: ChatGrounding | null
  /** Without them its numbers are plain text. */
  sources?: readonly CitedSource[]
  onOpenSource?: OpenSource
}

/** Plain text in which what needs a check is marked. */
export function GroundedAnswerText({ text, grounding, sources, onOpenSource }: GroundedAnswerTextProps) {
  const cite = useCitations(sources, onOpenSource)
  const style = useMemo<ProseStyle>(() => ({ findings: grounding?.flagged, ...(sources && { cite }) }), [grounding, sources, cite])
  return <Prose markdown={text} style={style} />
}

function TextBlock({
  markdown,
  grounding,
  citedSources,
  onOpenSource,
}: { markdown: string } & Pick<ReplyBlockViewProps, 'grounding' | 'citedSources' | 'onOpenSource'>) {
  const cite = useCitations(citedSources, onOpenSource)
  // What was repaired has left the text already.
  const style = useMemo<ProseStyle>(() => ({ cite, findings: grounding?.flagged }), [cite, grounding])
  return (
    <>
      <Prose markdown={markdown} style={style} />
      <GroundingNote grounding={grounding} />
    </>
  )
}

function Sources({ sources, onOpen }: { sources: readonly CitedSource[]; onOpen?: OpenSource }) {
  return (
    <ul className={styles.sources} aria-label="Sources">
      {sources.map((source) => {
        const { n, title, snippet } = source
        const words = (
          <>
            <b>{n}</b>
            <span className={styles.sourceTitle}>{title}</span>
          </>
        )
        return (
          <li key={n}>
            {onOpen && canOpen(source, onOpen) ? (
              <button
                type="button"
                data-tip={`Open ${title}${snippet ? ` — ${snippet.slice(0, 200)}` : ''}`}
                onClick={() => onOpen(source)}
                onContextMenu={(event) => {
                  event.preventDefault()
                  event.stopPropagation()
                  openMenu(event, [{ label: 'Open', icon: 'north_east', onClick: () => onOpen(source) }, ...pinItemsOf(source)])
                }}
              >
                {words}
                <SymbolIcon name="north_east" size={13} />
              </button>
            ) : (
              <span data-tip={snippet.slice(0, 200) || title}>{words}</span>
            )}
          </li>
        )
      })}
    </ul>
  )
}

export function ReplyBlockView(props: ReplyBlockViewProps) {
  const { block, activeTaskId, appliedProposals, onApplied, onUnapplied, onConsumeProposal, onOpenSource, uiEnabled, onUiSubmit } = props
  switch (block.type) {
    case 'text':
      return <TextBlock markdown={block.markdown} {...props} />
    case 'sources':
      return <Sources sources={block.sources} onOpen={onOpenSource} />
    case 'ui':
      return <UiBlockView block={block.block} enabled={uiEnabled} onSubmit={onUiSubmit} />
    case 'actions':
      return (
        <ProposalCardList
          proposals={block.proposals}
          activeTaskId={activeTaskId}
          appliedProposals={appliedProposals}
          onApplied={onApplied}
          onUnapplied={onUnapplied}
          onConsume={onConsumeProposal}
        />
      )
  }
}
