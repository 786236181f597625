// Proposed actions as cards that the user applies one at a time, as a selection or all at once.
import { useEffect, useState } from 'react'
import { mayGoToFiles, needsDesk } from '../../../../shared/assistant/kinds.ts'
import type { AppliedProposal, ChatProposal } from '../../../../shared/assistant/types.ts'
import { useAiWarmingUp } from '../../aiRuntime/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Progress } from '../../lib/kit/Progress.tsx'
import styles from './cards.module.css'
import { applyWords, describeProposal } from './describe.ts'
import { PlacementOffer } from './PlacementOffer.tsx'
import { ProposalPreview } from './ProposalPreview.tsx'
import { jumpToProposalTarget } from './target.ts'
import { MANUAL_ONLY, type ProposalCardListProps, type ProposalList, useProposalList } from './useProposalList.ts'

const NO_REASON = 'Ombrix gave no reason for this one — worth a look before you apply it.'

interface PendingProps {
  proposal: ChatProposal
  list: ProposalList
  ticked: boolean
  /** Absent while it is the only one. */
  onTick?: (ticked: boolean) => void
  onDismiss: () => void
}

function PendingCard({ proposal, list, ticked, onTick, onDismiss }: PendingProps) {
  const { icon, verb, subject } = describeProposal(proposal)
  const [name, ...details] = subject.split(' · ')
  const isWarmingUp = useAiWarmingUp()
  const isBusy = list.busyId === proposal.id
  const [idle, working] = applyWords(proposal)
  const word = !isBusy ? idle : proposal.kind === 'generate-document' && isWarmingUp ? 'Starting local AI…' : working
  const isReasoned = !!proposal.reason?.trim()
  return (
    <article className={styles.card} data-testid="proposal-card" data-kind={proposal.kind}>
      <header>
        {onTick ? (
          <Check
            checked={ticked}
            onChange={onTick}
            aria-label={`${ticked ? 'Remove from the selection' : 'Select for a partial apply'}: ${subject}`}
            data-tip={ticked ? 'Remove from the selection' : 'Select for a partial apply'}
          />
        ) : (
          <SymbolIcon name={icon} size={18} />
        )}
        <div className={styles.words}>
          <strong>
            <span className={styles.verb}>{verb}</span> {name}
          </strong>
          {details.length > 0 && <small>{details.join(' · ')}</small>}
          <p className={isReasoned ? styles.why : `${styles.why} ${styles.unreasoned}`}>{isReasoned ? proposal.reason : NO_REASON}</p>
        </div>
      </header>
      <ProposalPreview proposal={proposal} />
      {list.notice?.id === proposal.id && (
        <p className={styles.notice} role="alert">
          ⚠ {list.notice.message}
        </p>
      )}
      <footer>
        <Button tone="soft" disabled={list.isBlocked} onClick={() => list.apply(proposal)}>
          {word}
        </Button>
        {!isBusy && (
          <Button tone="plain" data-tip="Dismiss this suggestion" onClick={onDismiss}>
            Not now
          </Button>
        )}
        {!isBusy && (needsDesk(proposal) || mayGoToFiles(proposal)) && (
          <IconButton
            small
            icon="drive_file_move"
            label="Choose where to add this"
            className={styles.end}
            disabled={list.isBlocked}
            onClick={() => list.setOffer([proposal])}
          />
        )}
      </footer>
    </article>
  )
}

function DoneCard({ proposal, applied, onUndo }: { proposal: ChatProposal; applied: AppliedProposal; onUndo?: () => void }) {
  const { verb, subject } = describeProposal(proposal)
  const { message, target } = applied
  return (
    <article className={`${styles.card} ${styles.done}`} data-testid="proposal-done" data-kind={proposal.kind}>
      <SymbolIcon name="check" size={16} />
      <div className={styles.words}>
        <span data-tip={subject}>{verb} · done</span>
        <small>{message}</small>
      </div>
      {onUndo && (
        <Button small tone="plain" data-tip="Undo this" onClick={onUndo}>
          Undo
        </Button>
      )}
      {target && (
        <Button small tone="plain" data-tip="Go to what this created" onClick={() => jumpToProposalTarget(target)}>
          Go to
        </Button>
      )}
    </article>
  )
}

/** A long text takes a while, most of all on this device. */
function WritingSince() {
  const [start] = useState(Date.now)
  const [now, setNow] = useState(start)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  const seconds = Math.floor((now - start) / 1000)
  return (
    <div className={styles.progress}>
      <Progress label="Writing" />
      <small className={styles.note}>Writing{seconds > 1 ? ` for ${seconds} s` : ''}. You can go on working meanwhile.</small>
    </div>
  )
}

export function ProposalCardList(props: ProposalCardListProps) {
  const { proposals, appliedProposals = {}, activeTaskId, onConsume, onUndo } = props
  const list = useProposalList(props)
  const [ticks, setTicks] = useState<ReadonlySet<string>>(new Set())
  const { pending, level, notice } = list
  const chosen = pending.filter(({ id }) => ticks.has(id))
  const tick = (id: string) => (on: boolean) => {
    const next = new Set(ticks)
    if (on) next.add(id)
    else next.delete(id)
    setTicks(next)
  }
  return (
    <div className={styles.list}>
      {list.offer && <PlacementOffer list={list} activeTaskId={activeTaskId} />}
      {notice?.id === 'desk' && (
        <p className={styles.notice} role="alert">
          {notice.message}
        </p>
      )}
      {proposals.map((proposal) => {
        const applied = appliedProposals[proposal.id]
        return applied ? (
          <DoneCard key={proposal.id} proposal={proposal} applied={applied} onUndo={onUndo && (() => onUndo(proposal.id, applied))} />
        ) : (
          <PendingCard
            key={proposal.id}
            proposal={proposal}
            list={list}
            ticked={ticks.has(proposal.id)}
            onTick={pending.length > 1 ? tick(proposal.id) : undefined}
            onDismiss={() => onConsume(proposal.id)}
          />
        )
      })}
      {pending.some(({ id, kind }) => kind === 'generate-document' && id === list.busyId) && <WritingSince />}
      {level === 'suggest' && pending.length > 0 && <p className={styles.note}>{MANUAL_ONLY}</p>}
      {list.autoCount > 0 && <p className={styles.note}>Applied without asking, as you have chosen. Undo takes it back.</p>}
      {pending.length > 1 && level !== 'suggest' && (
        <Button tone="soft" icon="done_all" disabled={list.isBlocked} onClick={() => list.applyAll(chosen.length ? chosen : pending)}>
          {chosen.length ? `Apply selected ${chosen.length}` : `Apply all ${pending.length}`}
        </Button>
      )}
    </div>
  )
}
