// What a module shows while nothing in it is chosen: figures, how they went, and the way to the newest things.
import { type ReactNode, useRef, useState } from 'react'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { join } from '../../lib/kit/join.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { type Accent, accentStyle } from '../../lib/page/accents.ts'
import { MetricTile, type MetricTileProps } from '../../lib/page/MetricTile.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { SectionCard } from '../../lib/page/SectionCard.tsx'
import { useHiddenSections } from '../../lib/services/dashboard.ts'
import styles from './ModuleDashboard.module.css'

export interface Timeline {
  title?: string
  /** Oldest first. */
  points: readonly number[]
  tone?: Accent
  unit: string
  bucketLabel: string
  emptyHint: string
}
export interface Breakdown {
  title?: string
  icon?: string
  items: readonly { label: string; value: number; tone?: Accent }[]
  emptyHint: string
}
export interface RecentItem {
  id: string
  title: string
  subtitle?: string
  meta?: string
  status?: { tone?: 'accent' | 'good' | 'warn' | 'bad' | 'info'; label: string }
  onOpen: () => void
}
export interface ModuleDashboardProps {
  moduleKey: string
  title: string
  greeting?: string
  subtitle: string
  icon: string
  accentClass?: Accent
  actions?: ReactNode
  /** No header and no outer margins. */
  embedded?: boolean
  stats: readonly MetricTileProps[]
  timeline?: Timeline
  breakdown?: Breakdown
  activity?: {
    items: readonly { id: string; icon?: string; tone?: Accent; text: string; meta?: string }[]
    onViewAll?: () => void
  }
  recentItems?: { label?: string; items: readonly RecentItem[]; onCreate?: () => unknown; createLabel?: string; emptyHint: string }
}

function Trend({ points, tone, unit, bucketLabel, emptyHint }: Timeline) {
  const highest = Math.max(1, ...points)
  const sum = points.reduce((total, point) => total + point, 0)
  if (!sum) {
    return (
      <div className={styles.empty}>
        <SymbolIcon name="bar_chart" size={24} />
        <b>No activity yet</b>
        <p>{emptyHint}</p>
      </div>
    )
  }
  return (
    <>
      <div className={styles.bars} style={accentStyle(tone)}>
        {points.map((point, at) => (
          <i
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place in time
            key={at}
            className={point ? undefined : styles.zero}
            style={{ height: `${Math.max(3, (point / highest) * 100)}%` }}
            data-tip={`${point} ${unit}`}
          />
        ))}
      </div>
      <p className={styles.under}>
        <span>
          {sum} {sum === 1 ? unit.replace(/s$/, '') : unit} · {bucketLabel}
        </span>
        <span>peak {Math.max(...points)}</span>
      </p>
    </>
  )
}

function Shares({ items, emptyHint }: Breakdown) {
  if (!items.length) return <p className={styles.hint}>{emptyHint}</p>
  const largest = Math.max(1, ...items.map(({ value }) => value))
  return (
    <ul className={styles.shares}>
      {items.map(({ label, value, tone = 'stone' }) => (
        <li key={label}>
          <span>{label}</span>
          <i style={accentStyle(tone)}>
            <i style={{ width: `${(value / largest) * 100}%` }} />
          </i>
          <b>{value}</b>
        </li>
      ))}
    </ul>
  )
}

function Recent({ items, onCreate, createLabel = 'New', emptyHint }: NonNullable<ModuleDashboardProps['recentItems']>) {
  if (!items.length) {
    return (
      <div className={styles.empty}>
        <p>{emptyHint}</p>
        {onCreate && (
          <Button tone="primary" icon="add" onClick={() => void onCreate()}>
            {createLabel}
          </Button>
        )}
      </div>
    )
  }
  return (
    <div className={styles.recent}>
      {items.map(({ id, title, subtitle, meta, status, onOpen }) => (
        <button key={id} type="button" onClick={onOpen}>
          <span className={styles.name}>
            <b>{title || 'Untitled'}</b>
            {status && <Chip tone={status.tone}>{status.label}</Chip>}
          </span>
          {subtitle && <span>{subtitle}</span>}
          {meta && <small>{meta}</small>}
        </button>
      ))}
    </div>
  )
}

interface Section {
  id: string
  label: string
}

function Customize({ sections, hidden, toggle }: { sections: Section[] } & ReturnType<typeof useHiddenSections>) {
  const [isOpen, setIsOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  return (
    <>
      <Button ref={button} tone="plain" icon="tune" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        Customize
      </Button>
      {isOpen && (
        <Popover anchor={button} align="end" label="Sections on this dashboard" className={styles.menu} onClose={() => setIsOpen(false)}>
          <h3>Sections on this dashboard</h3>
          {sections.map(({ id, label }) => (
            <Check key={id} label={label} checked={!hidden.has(id)} onChange={() => toggle(id)} />
          ))}
        </Popover>
      )}
    </>
  )
}

export function ModuleDashboard(props: ModuleDashboardProps) {
  const { moduleKey, title, greeting, subtitle, icon, accentClass, actions, embedded } = props
  const { stats, timeline, breakdown, activity, recentItems } = props
  const { hidden, toggle } = useHiddenSections(moduleKey)
  // Before the first one there is nothing to count, and one next step.
  const isEmpty = recentItems?.items.length === 0 && stats.every(({ value }) => Number(value) === 0)
  const sections: Section[] = [
    ...(stats.length ? [{ id: 'stats', label: 'Overview tiles' }] : []),
    ...(timeline ? [{ id: 'chart', label: timeline.title ?? 'Trend' }] : []),
    ...(recentItems ? [{ id: 'recent', label: recentItems.label ?? 'Recent' }] : []),
    ...(breakdown ? [{ id: 'breakdown', label: breakdown.title ?? 'Breakdown' }] : []),
    ...(activity?.items.length ? [{ id: 'activity', label: 'Recent activity' }] : []),
  ]
  const shows = (id: string) => (isEmpty ? id === 'recent' : sections.some((section) => section.id === id) && !hidden.has(id))
  return (
    <div className={join(styles.dashboard, embedded && styles.embedded)} data-testid={`${moduleKey}-dashboard`}>
      {!embedded && (
        <div className={styles.head}>
          <EntityIcon kind="tool" id={moduleKey} size={26} fallback={icon} style={accentStyle(accentClass)} />
          <PageHeader
            title={title}
            greeting={greeting}
            subtitle={subtitle}
            actions={
              <>
                {!isEmpty && <Customize sections={sections} hidden={hidden} toggle={toggle} />}
                {actions}
              </>
            }
          />
        </div>
      )}
      <h2 className="visually-hidden">Overview</h2>
      {/* What somebody came for stands first; figures tell about it. */}
      {shows('recent') && recentItems && (
        <SectionCard
          title={recentItems.label ?? 'Recent'}
          className={styles.work}
          action={
            recentItems.onCreate && recentItems.items.length
              ? { label: recentItems.createLabel ?? 'New', onClick: () => void recentItems.onCreate?.() }
              : undefined
          }
        >
          <Recent {...recentItems} />
        </SectionCard>
      )}
      {shows('stats') && (
        <div className={styles.tiles}>
          {stats.map((tile) => (
            <MetricTile key={tile.label} {...tile} small />
          ))}
        </div>
      )}
      <div className={styles.columns}>
        {shows('chart') && timeline && (
          <div className={styles.wide}>
            <SectionCard title={timeline.title ?? 'Trend'}>
              <Trend {...timeline} />
            </SectionCard>
          </div>
        )}
        {(shows('breakdown') || shows('activity')) && (
          <div className={styles.side}>
            {shows('breakdown') && breakdown && (
              <SectionCard title={breakdown.title ?? 'Breakdown'} icon={breakdown.icon}>
                <Shares {...breakdown} />
              </SectionCard>
            )}
            {shows('activity') && activity && (
              <SectionCard title="Recent activity" action={activity.onViewAll && { label: 'View all', onClick: activity.onViewAll }}>
                <ul className={styles.activity}>
                  {activity.items.map((item) => (
                    <li key={item.id}>
                      <SymbolIcon name={item.icon ?? 'circle'} size={16} style={accentStyle(item.tone ?? 'stone')} />
                      <span>{item.text}</span>
                      {item.meta && <small>{item.meta}</small>}
                    </li>
                  ))}
                </ul>
              </SectionCard>
            )}
          </div>
        )}
      </div>
    </div>
  )
}
