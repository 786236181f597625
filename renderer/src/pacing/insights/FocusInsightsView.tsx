// When and where the user focuses, and what fits the energy they have now.
import { useEffect, useMemo, useState } from 'react'
import type { EnergyLevel, FocusSession } from '../../../../shared/records/focus.ts'
import { api } from '../../lib/api/index.ts'
import { formatHour } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { MetricTile } from '../../lib/page/MetricTile.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { SectionCard } from '../../lib/page/SectionCard.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './insights.module.css'
import { desksFor, formatMinutes, minutesByDesk, minutesByHour, summariseFocusSessions } from './summary.ts'

const DAY_MS = 86_400_000
const MOST = 1000
const SPANS = { '7d': 7, '30d': 30 } as const
const LEVELS: readonly EnergyLevel[] = ['low', 'medium', 'high']
const open = (deskId: string) => void useViewStore.getState().goTask(deskId)

export default function FocusInsightsView() {
  const [span, setSpan] = useState<keyof typeof SPANS>('30d')
  const [all, setAll] = useState<readonly FocusSession[] | null>(null)
  const [isUnread, setUnread] = useState(false)
  const nodes = useNodeStore((state) => state.nodes)
  useEffect(() => {
    let isHere = true
    api.focus.recent(MOST).then(
      // One that still runs is no pattern yet, only a row of zeros.
      (found) => isHere && setAll(found.filter(({ outcome }) => outcome)),
      (error: unknown) => {
        console.error('[focus] the sessions could not be read', error)
        if (isHere) setUnread(true)
      },
    )
    return () => {
      isHere = false
    }
  }, [])
  const since = useMemo(() => Date.now() - SPANS[span] * DAY_MS, [span])
  const sessions = useMemo(() => (all ?? []).filter(({ startedAt }) => startedAt >= since), [all, since])
  const desks = minutesByDesk(sessions)
  const { completed, focusedMinutes, medianMinutes } = summariseFocusSessions(sessions, since)
  return (
    <div className={styles.page}>
      <PageHeader
        title="Focus insights"
        subtitle="Built from your real focus sessions. The more you run, the clearer the picture."
        actions={
          <Segmented
            label="How far back"
            value={span}
            options={[
              { value: '7d', label: '7 days' },
              { value: '30d', label: '30 days' },
            ]}
            onChange={setSpan}
          />
        }
      />
      <h2 className="visually-hidden">Your figures</h2>
      {isUnread && (
        <EmptyState className={styles.empty} icon="error" title="Your sessions could not be read">
          They are still there. Open this page again in a moment.
        </EmptyState>
      )}
      {all && !sessions.length && (
        <EmptyState className={styles.empty} icon="insights" title="No focus sessions in this window yet.">
          Start a focus session from the Home dashboard or a task, and your patterns will appear here.
        </EmptyState>
      )}
      {sessions.length > 0 && (
        <>
          <div className={styles.tiles}>
            <MetricTile icon="timer" label="Focused time" value={formatMinutes(focusedMinutes)} />
            <MetricTile icon="task_alt" label="Sessions" value={`${completed}/${sessions.length}`} hint="completed" />
            <MetricTile icon="schedule" label="Typical session" value={`${medianMinutes}m`} hint="median" />
          </div>
          <SectionCard title="When you focus">
            <Hours minutes={minutesByHour(sessions)} />
          </SectionCard>
          {desks.length > 0 && (
            <SectionCard title="Where your focus went">
              {desks.map(({ deskId, minutes }) => {
                const desk = nodes.find(({ id }) => id === deskId)
                return (
                  <Row
                    key={deskId}
                    icon={desk ? 'desk' : 'delete'}
                    label={desk ? desk.title || '(untitled task)' : 'A deleted desk'}
                    end={formatMinutes(minutes)}
                    disabled={!desk}
                    onClick={() => open(deskId)}
                  />
                )
              })}
            </SectionCard>
          )}
        </>
      )}
      {/* The figures above it come first, or they would push it down. */}
      {(all || isUnread) && (
        <SectionCard title="What to work on now">
          <Energy />
        </SectionCard>
      )}
    </div>
  )
}

const TALLEST = 88
function Hours({ minutes }: { minutes: readonly number[] }) {
  const largest = Math.max(...minutes, 1)
  const busiest = minutes
    .map((count, hour) => ({ count, hour }))
    .filter(({ count }) => count > 0)
    .sort((a, b) => b.count - a.count)
    .slice(0, 3)
  return (
    <>
      {busiest.length > 0 && <p>You focus most around {busiest.map(({ hour }) => formatHour(hour)).join(', ')}.</p>}
      <div className={styles.hours}>
        {minutes.map((count, hour) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the hours of a day stay where they are
          <div key={hour} title={`${hour}: ${count}m`}>
            <i style={{ height: count ? Math.max(4, (count / largest) * TALLEST) : 2 }} />
            <small>{hour % 6 === 0 && hour}</small>
          </div>
        ))}
      </div>
    </>
  )
}

function Energy() {
  const nodes = useNodeStore((state) => state.nodes)
  const [level, setLevel] = useState<EnergyLevel | null>(null)
  useEffect(() => {
    api.energy.current().then(
      (entry) => setLevel(entry?.level ?? null),
      () => {},
    )
  }, [])
  const log = async (next: EnergyLevel) => setLevel((await api.energy.log(next)).level)
  if (!level) {
    return (
      <>
        <p>Tell me your energy and I'll suggest tasks that fit it.</p>
        <div className={styles.levels}>
          {LEVELS.map((one) => (
            <Button key={one} onClick={() => void log(one)}>
              {one}
            </Button>
          ))}
        </div>
      </>
    )
  }
  const fitting = desksFor(level, nodes)
  if (!fitting.length) {
    return (
      <>
        <p>Energy is {level}, but no open desk fits it right now.</p>
        <Button tone="plain" small onClick={() => setLevel(null)}>
          Update energy
        </Button>
      </>
    )
  }
  return (
    <>
      <p>Your energy is {level} — these fit:</p>
      {fitting.map(({ id, title }) => (
        <Row key={id} icon="desk" label={title || '(untitled task)'} onClick={() => open(id)} />
      ))}
      <Button tone="plain" small onClick={() => setLevel(null)}>
        Update energy
      </Button>
    </>
  )
}
