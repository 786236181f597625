// "What the assistant did": the steps of a turn while it runs, one quiet line afterwards.
import { useEffect, useRef, useState } from 'react'
import type { CitedSource, TurnTrace as Trace } from '../../../../shared/assistant/types.ts'
import { AiRouteNote, useAiWarmingUp } from '../../aiRuntime/index.ts'
import { SiteIcon } from '../../lib/icons/SiteIcon.tsx'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { sourceLook, sourceTarget } from './sources.ts'
import styles from './TurnTrace.module.css'
import { buildTraceRows, durationText, isTraceEmpty, type TraceLeaf, traceSummary } from './traceRows.ts'

export interface TurnTraceProps {
  trace: Trace
  /** Absent: the user has not touched it. */
  disclosure?: 'open' | 'closed'
  onDisclosureChange?: (state: 'open' | 'closed') => void
  /** Skips what is only shown while one waits. */
  settled?: boolean
  /** Keeps it from closing by itself. */
  holdOpen?: boolean
  onOpenSource?: (source: CitedSource) => void
}

const READ_STEP = 80
const CLOSE_AFTER = 1000
const FADE = 200

function useSeconds(running: boolean, since: number): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!running) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [running])
  return Math.max(0, Math.floor((now - since) / 1000))
}

function Leaf({ leaf, onOpen }: { leaf: TraceLeaf; onOpen?: (source: CitedSource) => void }) {
  const { source, label, icon } = leaf
  const place =
    source && (source.docType === 'web' ? URL.parse(source.docId)?.hostname.replace(/^www\./, '') : sourceLook(source.docType).place)
  const words = (
    <>
      {source && <b>{source.n}</b>}
      {source?.docType === 'web' ? <SiteIcon address={source.docId} size={14} glyph={icon} /> : <SymbolIcon name={icon} size={14} />}
      <span className={styles.leaf}>{label}</span>
      {place && <small className={styles.place}>{place}</small>}
    </>
  )
  if (!source || !onOpen || !sourceTarget(source)) return <li>{words}</li>
  const tip = `Open ${label}${source.snippet ? ` — ${source.snippet.slice(0, 200)}` : ''}`
  return (
    <li>
      <button type="button" data-tip={tip} onClick={() => onOpen(source)}>
        {words}
      </button>
    </li>
  )
}

export function TurnTrace({ trace, disclosure, onDisclosureChange, settled = false, holdOpen = false, onOpenSource }: TurnTraceProps) {
  const { status, sources, completedAt, startedAt } = trace
  const running = status === 'running'
  const [readIndex, setReadIndex] = useState(() => (running ? 0 : Number.POSITIVE_INFINITY))
  const [collapsed, setCollapsed] = useState(disclosure === 'closed' || (!running && disclosure === undefined))
  const [touched, setTouched] = useState(disclosure !== undefined)
  const [fading, setFading] = useState(false)
  const seconds = useSeconds(running, startedAt)
  const isWarmingUp = useAiWarmingUp()
  const report = useRef(onDisclosureChange)
  report.current = onDisclosureChange

  const allRead = readIndex >= sources.length
  useEffect(() => {
    if (allRead) return
    if (settled) return setReadIndex(sources.length)
    const timer = setTimeout(() => setReadIndex(readIndex + 1), READ_STEP)
    return () => clearTimeout(timer)
  }, [allRead, settled, readIndex, sources.length])

  const closesItself = status === 'done' && allRead && completedAt !== null && !touched && !holdOpen && !collapsed
  useEffect(() => {
    if (!closesItself) return
    const fade = setTimeout(() => setFading(true), CLOSE_AFTER - FADE)
    const close = setTimeout(() => {
      setFading(false)
      setCollapsed(true)
      report.current?.('closed')
    }, CLOSE_AFTER)
    return () => {
      clearTimeout(fade)
      clearTimeout(close)
      setFading(false)
    }
  }, [closesItself])

  const toggle = () => {
    setCollapsed(!collapsed)
    setTouched(true)
    setFading(false)
    onDisclosureChange?.(collapsed ? 'open' : 'closed')
  }

  if (isTraceEmpty(trace)) return null
  const duration = durationText(trace)
  const summary = `${traceSummary(trace)}${duration && ` · ${duration}`}`
  const failed = status === 'error'
  const button = (
    <button
      type="button"
      className={styles.summary}
      aria-expanded={!collapsed}
      data-tip={collapsed ? 'Show what the assistant did' : 'Hide what the assistant did'}
      onClick={toggle}
    >
      <SymbolIcon name={collapsed ? 'chevron_right' : 'expand_more'} size={14} />
      {summary}
    </button>
  )
  if (collapsed) return button

  const { completed, active, error } = buildTraceRows(trace, readIndex)
  const activeText = active && isWarmingUp && !settled ? 'Starting the model on this device…' : active?.label
  return (
    <div className={styles.trace} data-fading={fading || undefined} data-testid="turn-trace">
      {(touched || failed) && button}
      {completed.map((row) => (
        <div key={row.key} className={styles.done}>
          <p>
            <SymbolIcon name={row.icon} size={14} />
            {row.label}
          </p>
          {!!row.leaves?.length && (
            <ul>
              {row.leaves.map((leaf) => (
                <Leaf key={leaf.key} leaf={leaf} onOpen={onOpenSource} />
              ))}
            </ul>
          )}
        </div>
      ))}
      <div aria-live="polite">
        {active && (
          <p className={styles.active}>
            <SymbolIcon name={active.icon} size={14} />
            <span className={styles.working}>{activeText}</span>
            {seconds >= 2 && <small className={styles.seconds}>{seconds}s</small>}
          </p>
        )}
        {status === 'done' && <AiRouteNote feature="assistant" since={startedAt} />}
        {error && (
          <p className={styles.error}>
            <SymbolIcon name={error.icon} size={14} />
            {error.label}
          </p>
        )}
      </div>
    </div>
  )
}
