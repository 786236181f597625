// What the chip of the footer tells while the pointer rests on it: whether the work is safe, since when, and how much changed lately.
import { useEffect, useMemo, useReducer } from 'react'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUnsaved } from '../../lib/unsaved.ts'
import styles from './SyncStatusCard.module.css'
import { cardTip, claimsSafety, countRecentChanges, formatSyncAge, syncLabels, unsavedWords } from './syncWords.ts'
import { useSyncShown } from './useSyncShown.ts'

const changedAt = ({ updatedAt, createdAt }: { updatedAt?: number; createdAt?: number }) => updatedAt || createdAt || 0

export function SyncStatusCard() {
  const { state, lastOkAt, lastError, note } = useSyncShown()
  const unsaved = useUnsaved()
  const words = unsaved && claimsSafety(state) ? unsavedWords[unsaved] : null
  const nodes = useNodeStore((store) => store.nodes)
  const widgets = useWidgetStore((store) => store.widgets)
  const [, passTime] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const timer = setInterval(passTime, 30_000)
    return () => clearInterval(timer)
  }, [])
  const { latest, counts } = useMemo(() => {
    const times = [...widgets.map((widget) => widget.updatedAt || 0), ...nodes.map(changedAt)]
    return { latest: times.reduce((newest, time) => Math.max(newest, time), 0), counts: countRecentChanges(times, Date.now()) }
  }, [nodes, widgets])
  const total = counts.reduce((sum, count) => sum + count, 0)
  const most = Math.max(1, ...counts)
  const bars = counts.map((count, index) => ({
    x: index * 4,
    height: Math.max(2, (count / most) * 18),
    opacity: count ? 0.6 + (count / most) * 0.4 : 0.18,
  }))
  const age = formatSyncAge(state === 'ok' && lastOkAt ? lastOkAt : latest)
  return (
    <div className={styles.card} data-testid="sync-indicator" data-sync-state={state}>
      <i className={styles.dot} data-sync={state} />
      <b>{words?.label ?? syncLabels[state].card}</b>
      {state !== 'error' && <span className={styles.second}>{age}</span>}
      <p>{words?.tip ?? cardTip(state, lastError, total)}</p>
      {note && <p>{note}</p>}
      {total > 0 && (
        <svg width="48" height="20" viewBox="0 0 40 20" preserveAspectRatio="none" aria-hidden="true">
          {bars.map(({ x, height, opacity }) => (
            <rect key={x} x={x} y={20 - height} width="3" height={height} opacity={opacity} />
          ))}
        </svg>
      )}
    </div>
  )
}
