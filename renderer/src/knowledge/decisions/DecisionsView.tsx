// What has been decided, and which of it a later change has put at risk.
import { useCallback, useEffect, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { Decision, DecisionRisk } from '../../../../shared/records/event.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { FindField, findWords } from '../../lib/page/FindField.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { VirtualCards } from '../../lib/page/VirtualCards.tsx'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './DecisionsView.module.css'

const REPEAT_MS = 8000
const STATES: Readonly<Record<string, string>> = { proposed: 'Proposed', approved: 'Approved' }
const objects = (count: number) => counted(count, 'linked object')

/** null until it has been read once. What was there stays when it cannot be read again. */
function useDecisions() {
  const [rows, setRows] = useState<readonly DecisionRisk[] | null>(null)
  const load = useCallback(async () => {
    const found = await api.decisions.withRisk().catch(() => null)
    if (found) setRows(found)
  }, [])
  useEffect(() => {
    const loadInSight = () => void (document.visibilityState === 'visible' && load())
    void load()
    const timer = setInterval(loadInSight, REPEAT_MS)
    addEventListener('focus', loadInSight)
    return () => {
      clearInterval(timer)
      removeEventListener('focus', loadInSight)
    }
  }, [load])
  return [rows, load] as const
}

interface CardProps {
  row: DecisionRisk
  onKeep: () => void
  onRetire: () => void
}

function DecisionCard({ row, onKeep, onRetire }: CardProps) {
  const { title, decisionStatement, decisionOwner, state, relatedObjectIds, affectedDeskIds } = row.decision
  const [desk] = affectedDeskIds
  return (
    <article className={styles.card}>
      <header>
        <h2>{title}</h2>
        {row.atRisk ? (
          <span data-tip={`${objects(row.riskyObjectIds.length)} changed since your last review`}>
            <Chip tone="bad">At risk</Chip>
          </span>
        ) : (
          <Chip tone="good">Current</Chip>
        )}
      </header>
      {decisionStatement && decisionStatement !== title && <p className={styles.statement}>{decisionStatement}</p>}
      <footer>
        <span>
          <SymbolIcon name="person" size={14} />
          {decisionOwner.displayName || (decisionOwner.id === 'user:local' ? 'You' : decisionOwner.id)}
        </span>
        <span>
          <SymbolIcon name="label" size={14} />
          {STATES[state] ?? state}
        </span>
        {relatedObjectIds.length > 0 && (
          <span>
            <SymbolIcon name="link" size={14} />
            {objects(relatedObjectIds.length)}
          </span>
        )}
        <div>
          {desk !== undefined && (
            <Button small icon="desk" onClick={() => openDeskById(desk)}>
              Open desk
            </Button>
          )}
          {row.atRisk && (
            <Button small icon="check" onClick={onKeep}>
              Still holds
            </Button>
          )}
          <Button small tone="plain" onClick={onRetire}>
            Retire
          </Button>
        </div>
      </footer>
    </article>
  )
}

export default function DecisionsView() {
  const [rows, load] = useDecisions()
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)
  const [sought, setSought] = useState('')
  const isSought = findWords(sought)
  const found = rows?.filter(({ decision }) => isSought(`${decision.title} ${decision.decisionStatement}`)) ?? []
  const risky = rows?.filter(({ atRisk }) => atRisk).length ?? 0
  const retire = async ({ id, title, state }: Decision) => {
    const put = (work: () => Promise<unknown>) => () => work().finally(load)
    const away = put(() => api.decisions.cancel(id))
    try {
      await away()
      recordUndoWithToast({
        label: `Retire “${title}”`,
        toast: `Retired “${title}”`,
        toastIcon: 'archive',
        undo: put(() => api.decisions.reopen(id, state)),
        redo: away,
      })
    } catch {
      showNotice({ text: 'This decision could not be retired.', icon: 'error' }, 8000)
    }
  }
  /** The user has looked at what changed. */
  const keep = async ({ riskyObjectIds }: DecisionRisk) => {
    await Promise.all(riskyObjectIds.map((id) => api.context.markReviewed(id))).catch(() =>
      showNotice({ text: 'This could not be noted.', icon: 'error' }, 8000),
    )
    await load()
  }
  return (
    <div ref={setScroller} className={styles.page} data-testid="decisions-screen">
      <PageHeader
        title="Decisions"
        subtitle="What has been decided, and what a change would put at risk."
        actions={<FindField among={rows?.length ?? 0} label="Search decisions" value={sought} onChange={setSought} />}
      />
      {!rows && <Skeleton className={styles.cards} lines={4} />}
      {rows?.length === 0 && (
        <EmptyState
          icon="gavel"
          title="No decisions yet"
          className={styles.empty}
          action={<Button onClick={() => useViewStore.getState().goOmbriDesk('desk')}>Open my desk</Button>}
        >
          Right-click a widget and choose “Flag as a decision” to record what was decided. A later change to anything it depends on then
          raises decision risk here and turns that object’s frame red.
        </EmptyState>
      )}
      {risky > 0 && (
        <p className={styles.risk} role="status">
          <SymbolIcon name="warning" size={16} />
          {risky} {risky === 1 ? 'decision needs' : 'decisions need'} a look, something they depend on changed.
        </p>
      )}
      {rows && rows.length > 0 && (
        <div className={styles.cards}>
          {!found.length && <p>No decision has these words.</p>}
          <VirtualCards
            items={found}
            keyOf={({ decision }) => decision.id}
            scroller={scroller}
            width={860}
            height={104}
            draw={(row) => (
              <DecisionCard key={row.decision.id} row={row} onKeep={() => void keep(row)} onRetire={() => void retire(row.decision)} />
            )}
          />
        </div>
      )}
    </div>
  )
}
