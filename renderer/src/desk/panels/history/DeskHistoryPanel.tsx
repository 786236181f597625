// Earlier states of a desk: look at any of them, go back to it, or make a new desk of it.
import { useEffect, useRef, useState } from 'react'
import type { SnapshotMeta } from '../../../../../shared/records/desk.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { EmptyState } from '../../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { join } from '../../../lib/kit/join.ts'
import { ModalDialog } from '../../../lib/kit/ModalDialog.tsx'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { DeskMiniPreview } from '../../../lib/widgetPreview/DeskMiniPreview.tsx'
import styles from './DeskHistoryPanel.module.css'
import { timeAgoInWords } from './timeAgoInWords.ts'
import { branch, restoreAsStep } from './travel.ts'

const PREVIEW = { width: 460, height: 300 }

function usePreview(snapshotId: string | undefined) {
  const [preview, setPreview] = useState<{ id: string; widgets: readonly Widget[] } | null>(null)
  useEffect(() => {
    if (!snapshotId) return
    let left = false
    const show = (widgets: readonly Widget[]) => !left && setPreview({ id: snapshotId, widgets })
    api.snapshots.get(snapshotId).then(
      (snapshot) => show(snapshot?.widgets ?? []),
      () => show([]),
    )
    return () => {
      left = true
    }
  }, [snapshotId])
  return preview?.id === snapshotId ? preview?.widgets : null
}

export function DeskHistoryPanel({ deskId, onClose }: { deskId: string; onClose: () => void }) {
  const title = useNodeStore((state) => state.nodes.find(({ id }) => id === deskId)?.title) || 'this desk'
  const [list, setList] = useState<readonly SnapshotMeta[] | null>(null)
  const [at, setAt] = useState(0)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  useEffect(() => {
    let left = false
    api.snapshots.list(deskId).then(
      (found) => !left && setList(found),
      () => {
        if (left) return
        setList([])
        setError('The history could not be read.')
      },
    )
    return () => {
      left = true
    }
  }, [deskId])
  const selected = list?.[at]
  const widgets = usePreview(selected?.id)
  const last = Math.max(0, (list?.length ?? 0) - 1)

  const run = async (work: () => Promise<unknown>, failure: string) => {
    if (busy) return
    setBusy(true)
    setError(null)
    try {
      await work()
      onClose()
    } catch (reason) {
      setError(`${failure} ${reason instanceof Error ? reason.message : ''}`.trim())
      setBusy(false)
    }
  }
  return (
    <ModalDialog label="Time travel" className={styles.dialog} testId="history-panel" onClose={onClose}>
      <header className={styles.header}>
        <SymbolIcon name="history" size={20} />
        <span>
          <h2>Time travel</h2>
          <p>Scrub {title}’s history, then restore or branch a past state.</p>
        </span>
        <IconButton icon="close" label="Close time travel" onClick={onClose} />
      </header>
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {list && !selected && (
        <div data-testid="history-empty">
          <EmptyState icon="history_toggle_off" title="No history yet">
            Edits to this desk are recorded as you work.
          </EmptyState>
        </div>
      )}
      {list && selected && (
        <div className={styles.body}>
          <SnapshotList list={list} at={at} onSelect={setAt} />
          <div className={styles.stage}>
            <div className={styles.preview} style={PREVIEW} data-testid="history-preview">
              {widgets ? <DeskMiniPreview widgets={widgets} {...PREVIEW} /> : 'Loading…'}
            </div>
            <input
              type="range"
              aria-label="Time"
              aria-valuetext={timeAgoInWords(selected.at)}
              min={0}
              max={last}
              value={last - at}
              data-testid="history-scrubber"
              onChange={(event) => setAt(last - Number(event.target.value))}
            />
            <p className={styles.scale}>
              <span>oldest</span>
              <span>{timeAgoInWords(selected.at)}</span>
              <span>now</span>
            </p>
            <div className={styles.actions}>
              <Button
                tone="primary"
                icon="restore"
                disabled={busy}
                data-testid="history-restore"
                onClick={() => void run(() => restoreAsStep(deskId, selected.id), 'The desk could not be restored.')}
              >
                Restore this state
              </Button>
              <Button
                icon="alt_route"
                disabled={busy}
                data-testid="history-branch"
                onClick={() => void run(() => branch(selected.id, `${title} (branch)`), 'The new desk could not be made.')}
              >
                Branch
              </Button>
            </div>
            <p className={styles.note}>
              Restoring first saves your current desk as a snapshot, so you can always come back. What stands in tables and documents stays
              as it is now, and a branch gets copies of that; documents have earlier versions of their own. The tasks and people of this
              desk stay with it: a branch begins without them.
            </p>
          </div>
        </div>
      )}
    </ModalDialog>
  )
}

function SnapshotList({ list, at, onSelect }: { list: readonly SnapshotMeta[]; at: number; onSelect: (at: number) => void }) {
  const rows = useRef<HTMLUListElement>(null)
  useEffect(() => {
    rows.current?.children[at]?.scrollIntoView({ block: 'nearest' })
  }, [at])
  return (
    <ul ref={rows} className={styles.list}>
      {list.map(({ id, at: time, widgetCount, label }, index) => (
        <li key={id}>
          <button
            type="button"
            aria-current={index === at || undefined}
            className={join(styles.row, index === at && styles.current)}
            data-testid={`history-snap-${id}`}
            onClick={() => onSelect(index)}
          >
            <span>{timeAgoInWords(time)}</span>
            <small>
              {widgetCount} {widgetCount === 1 ? 'item' : 'items'}
            </small>
            {label && <small className={styles.label}>{label}</small>}
          </button>
        </li>
      ))}
    </ul>
  )
}
