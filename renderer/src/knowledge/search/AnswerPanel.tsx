// The written answer above the results, with what it rests on.
import { useState } from 'react'
import type { AppliedProposal, CitedSource } from '../../../../shared/assistant/types.ts'
import type { WorkspaceAnswer } from '../../../../shared/assistant/workspaceAnswer.ts'
import { GroundedAnswerText, GroundingNote, ProposalCardList, showCitedSource, sourceLook, sourceTarget } from '../../assistant/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import styles from './SearchAskView.module.css'
import type { AskState } from './useAsk.ts'

type Answer = Extract<WorkspaceAnswer, { ok: true }>

const citedOf = ({ citedDocIds, sources }: Answer): CitedSource[] =>
  citedDocIds.flatMap((id, at) => {
    const source = sources.find(({ docId }) => docId === id)
    return source ? [{ ...source, n: at + 1, title: source.title || 'Untitled' }] : []
  })
function open(source: CitedSource, claim?: string) {
  const target = sourceTarget(source)
  if (target) showCitedSource(target, source.title, source.snippet, claim)
}

function Answered({ answer }: { answer: Answer }) {
  const sources = citedOf(answer)
  return (
    <>
      <h2>Answer</h2>
      <div className={styles.answerText}>
        <GroundedAnswerText text={answer.answer} grounding={answer.grounding} sources={sources} onOpenSource={open} />
      </div>
      <GroundingNote grounding={answer.grounding} />
      {sources.length > 0 && (
        <>
          <h2 className={styles.sourcesHead}>Sources</h2>
          <ul className={styles.sources}>
            {sources.map((source) => (
              <li key={source.docId}>
                <button type="button" data-tip={source.snippet.slice(0, 200) || undefined} onClick={() => open(source)}>
                  <b>{source.n}</b>
                  <SymbolIcon name={sourceLook(source.docType).icon} size={14} />
                  <span>{source.title}</span>
                </button>
              </li>
            ))}
          </ul>
        </>
      )}
      <Proposals proposals={answer.proposals} />
    </>
  )
}

/** What could be made of the answer. */
function Proposals({ proposals = [] }: Pick<Answer, 'proposals'>) {
  const [applied, setApplied] = useState<Readonly<Record<string, AppliedProposal>>>({})
  const [gone, setGone] = useState<ReadonlySet<string>>(new Set())
  const offered = proposals.filter(({ id }) => !gone.has(id))
  if (!offered.length) return null
  return (
    <>
      <h2 className={styles.sourcesHead}>I can create</h2>
      <ProposalCardList
        proposals={offered}
        activeTaskId={null}
        appliedProposals={applied}
        onApplied={(id, record) => setApplied((all) => ({ ...all, [id]: record }))}
        onUnapplied={(id) => setApplied(({ [id]: _, ...rest }) => rest)}
        onConsume={(id) => setGone((all) => new Set(all).add(id))}
      />
    </>
  )
}

function Note({ icon, working, children }: { icon: string; working?: boolean; children: string }) {
  return (
    <p className={styles.note}>
      <SymbolIcon name={icon} size={18} className={working ? styles.working : undefined} />
      <span>{children}</span>
    </p>
  )
}

export function AnswerPanel({ state }: { state: AskState }) {
  if (state.kind === 'idle') return null
  return (
    <section className={styles.answer} aria-live="polite" data-testid="workspace-answer">
      {state.kind === 'asking' && (
        <Note icon="auto_awesome" working>
          Reading your workspace and writing an answer…
        </Note>
      )}
      {state.kind === 'nokey' && (
        <div className={styles.key}>
          <Note icon="key">
            Add an AI key in Settings, or a model for this device, to get a written answer drawn from your workspace. The results below work
            without one.
          </Note>
          <Button small onClick={() => openSettings('ai')}>
            Add a key
          </Button>
        </div>
      )}
      {state.kind === 'error' && <Note icon="error">{state.message}</Note>}
      {state.kind === 'answered' && <Answered answer={state.answer} />}
    </section>
  )
}
