// How the work is going: figures, what each queue holds, and what stands out.
import { type CSSProperties, useEffect, useMemo, useState } from 'react'
import { addDays } from '../../../../shared/workItems/due.ts'
import { useNow } from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { join } from '../../lib/kit/join.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { buildSignalInsights } from '../../workItems/index.ts'
import styles from './AnalyticsCard.module.css'
import { Empty, HomeCard } from './HomeCard.tsx'
import { type KpiTile, kpiTiles, pulseStats, type QueueBreakdown, queueBreakdown, workInsights } from './workStats.ts'

interface Props {
  variant?: 'compact' | 'full' | 'band'
  activeKpi?: KpiTile['key'] | null
  /** Makes the figures of the band pressable. */
  onPickKpi?: (key: KpiTile['key']) => void
}

function useSignalLines(): string[] {
  const [lines, setLines] = useState<string[]>([])
  // Once for each time the card appears.
  const [since] = useState(() => addDays(Date.now(), -7))
  useEffect(() => {
    let wanted = true
    api.signals.list(since).then(
      (signals) => wanted && setLines(buildSignalInsights(signals, Date.now())),
      () => {},
    )
    return () => {
      wanted = false
    }
  }, [since])
  return lines
}

export function AnalyticsCard({ variant = 'compact', activeKpi, onPickKpi }: Props) {
  const items = useWorkItemStore((state) => state.items)
  const now = useNow()
  const signalLines = useSignalLines()
  const [open, setOpen] = useState(false)
  const queues = useMemo(() => queueBreakdown(items, now), [items, now])
  const insights = useMemo(() => workInsights(items, now), [items, now])
  const { closedByDay } = useMemo(() => pulseStats(items, now), [items, now])
  const most = variant === 'compact' ? 1 : 100
  const lines = [...insights.slice(0, most), ...signalLines.slice(0, most)]
  const rows = queues.length ? (
    queues
      .slice(0, variant === 'compact' ? 3 : 8)
      .map((queue) => <QueueRow key={queue.queue} queue={queue} withWords={variant !== 'compact'} />)
  ) : (
    <Empty>Numbers appear as tasks do.</Empty>
  )
  if (variant !== 'band') {
    return (
      <HomeCard title="Analytics" icon="insights" tone="sky">
        {rows}
        {lines.length > 0 && <Lines lines={lines} />}
      </HomeCard>
    )
  }
  return (
    <HomeCard
      title="Analytics"
      icon="insights"
      tone="sky"
      action={{ label: open ? 'Hide breakdown' : 'Breakdown', run: () => setOpen(!open) }}
    >
      <div className={styles.kpis}>
        {kpiTiles(items, now).map((tile) => (
          <Kpi key={tile.key} tile={tile} active={tile.key === activeKpi} onPick={onPickKpi} />
        ))}
      </div>
      <ClosedPerDay days={closedByDay} insights={insights.slice(0, 2)} />
      {open && rows}
    </HomeCard>
  )
}

function Kpi({ tile, active, onPick }: { tile: KpiTile; active: boolean; onPick: Props['onPickKpi'] }) {
  const { key, label, value, tone, hint } = tile
  const content = (
    <>
      <b>{value}</b>
      <span>{label}</span>
      {hint && <small>{hint}</small>}
    </>
  )
  const look = { className: join('tinted', styles.kpi, active && styles.active), style: { '--tint': tone } as CSSProperties }
  if (!onPick) return <div {...look}>{content}</div>
  const tip = active ? 'Showing only these — press again to clear' : `Show only ${label.toLowerCase()}`
  return (
    <button type="button" {...look} aria-pressed={active} data-tip={tip} onClick={() => onPick(key)}>
      {content}
    </button>
  )
}

function ClosedPerDay({ days, insights }: { days: readonly number[]; insights: readonly string[] }) {
  const most = Math.max(1, ...days)
  if (!insights.length && !days.some(Boolean)) return null
  return (
    <div className={styles.history}>
      <div className={styles.bars} data-tip={`Closed per day: ${days.join(', ')}`}>
        {days.map((count, day) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: each bar is a day at its place
          <i key={day} style={{ height: count ? `${Math.max(16, (count / most) * 100)}%` : 3 }} />
        ))}
        <small>closed · 14d</small>
      </div>
      <Lines lines={insights} />
    </div>
  )
}

const Lines = ({ lines }: { lines: readonly string[] }) => (
  <ul className={styles.lines}>
    {lines.map((line) => (
      <li key={line}>{line}</li>
    ))}
  </ul>
)

function QueueRow({ queue, withWords }: { queue: QueueBreakdown; withWords: boolean }) {
  const { label, notStarted, inProgress, waiting, done7d } = queue
  const open = notStarted + inProgress + waiting
  const share = (count: number) => ({ width: `${(count / Math.max(1, open + done7d)) * 100}%` })
  return (
    <div className={styles.queue}>
      <span>{label}</span>
      <div>
        <i className={styles.done} style={share(done7d)} />
        <i className={styles.underway} style={share(inProgress)} />
        <i className={styles.waiting} style={share(waiting)} />
        <i style={share(notStarted)} />
      </div>
      <b>{open}</b>
      {withWords && (
        <small>
          {done7d} done · {inProgress} in progress · {waiting} waiting · {notStarted} not started
        </small>
      )}
    </div>
  )
}
