// Counts down, also while nobody looks: all of its state is kept, with the moment it was started.
import { type CSSProperties, useEffect, useReducer, useRef, useState } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { playSuccessChime, playTone } from '../../lib/sound/sounds.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import { CUES, clockText, cueTone, elapsedOf, readTimer, type TimerContent } from './timer.ts'
import styles from './tools.module.css'

const REDRAW_MS = 250
const RADIUS = 46
const LENGTH = 2 * Math.PI * RADIUS
/** One that is found long after its end, such as when a desk opens, ends without a sound. */
const OVERDUE_SEC = 3

export default function TimerWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const [timer, setTimer] = useState(() => readTimer(widget.content))
  const own = useRef(widget.content)
  const played = useRef(new Set<number>())
  const ended = useRef('')
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    // What comes back from the own save is no change from outside: it must not play the cues again.
    if (widget.content === own.current) return
    own.current = widget.content
    played.current.clear()
    setTimer(readTimer(widget.content))
  }, [widget.content])

  const save = (next: TimerContent, isByHand = true) => {
    setTimer(next)
    const before = own.current
    own.current = JSON.stringify(next)
    if (editable && isByHand) recordContentStep({ widgetId: widget.id, label: 'Change the timer', before, after: own.current })
    if (editable) void useWidgetStore.getState().update(widget.id, { content: own.current }, { record: false })
  }
  const now = Date.now()
  const elapsed = elapsedOf(timer, now)
  const { targetSec, state, startedAt } = timer
  const remaining = Math.max(0, targetSec - elapsed)
  const running = state === 'running'

  useEffect(() => {
    if (!running) return
    const clock = setInterval(redraw, REDRAW_MS)
    return () => clearInterval(clock)
  }, [running])
  useEffect(() => {
    if (!running) return
    const left = Math.ceil(remaining)
    if (remaining > 0) {
      if (!CUES.some((seconds) => seconds === left) || played.current.has(left)) return
      played.current.add(left)
      const { frequency, gain } = cueTone(left)
      playTone(frequency, 120, gain)
      return
    }
    const run = `${startedAt ?? 'none'}:${targetSec}`
    const done: TimerContent = { targetSec, elapsedSec: targetSec, state: 'done', startedAt: null }
    if (ended.current === run) return setTimer(done)
    ended.current = run
    played.current.clear()
    if (elapsed - targetSec < OVERDUE_SEC) playSuccessChime()
    save(done, false)
  })

  const start = () => {
    const again = state === 'done'
    if (again) played.current.clear()
    save({ targetSec, elapsedSec: again ? 0 : timer.elapsedSec, state: 'running', startedAt: Date.now() })
  }
  const stop = (next: Partial<TimerContent>) => save({ targetSec, elapsedSec: 0, state: 'idle', startedAt: null, ...next })
  const reset = (seconds = targetSec) => {
    played.current.clear()
    stop({ targetSec: seconds })
  }

  const isOver = state === 'done' || (running && remaining === 0)
  const progress = Math.min(1, elapsed / Math.max(1, targetSec))
  const urgent = isOver || (running && remaining <= 10)
  const colour = urgent ? '#ef4444' : progress > 0.75 ? '#f59e0b' : progress > 0.5 ? '#eab308' : '#10b981'
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <div className={styles.timer} style={{ '--dial': inline ? '220px' : '140px' } as CSSProperties}>
        <div className={styles.dial}>
          <svg viewBox="0 0 100 100" aria-hidden="true">
            <circle cx="50" cy="50" r={RADIUS} />
            <circle cx="50" cy="50" r={RADIUS} style={{ stroke: colour, strokeDasharray: LENGTH, strokeDashoffset: LENGTH * progress }} />
          </svg>
          <div role="timer">
            <strong>{isOver ? "Time's up" : clockText(remaining)}</strong>
            <small>of {clockText(targetSec)}</small>
          </div>
        </div>
        {editable && state === 'idle' && <Duration key={targetSec} seconds={targetSec} onChange={reset} />}
        {editable && (
          <div className={styles.line}>
            {running ? (
              <Button small icon="pause" onClick={() => stop({ state: 'paused', elapsedSec: elapsedOf(timer, Date.now()) })}>
                Pause
              </Button>
            ) : (
              <Button small icon={state === 'done' ? 'restart_alt' : 'play_arrow'} onClick={start}>
                {{ idle: 'Start', paused: 'Resume', done: 'Again' }[state as 'idle' | 'paused' | 'done']}
              </Button>
            )}
            {state !== 'idle' && (
              <Button small tone="plain" onClick={() => reset()}>
                Reset
              </Button>
            )}
          </div>
        )}
      </div>
    </WidgetBodyFrame>
  )
}

const within = (typed: string, most: number) => Math.min(most, Math.max(0, Number.parseInt(typed, 10) || 0))

function Duration({ seconds, onChange }: { seconds: number; onChange(seconds: number): void }) {
  const [minutes, setMinutes] = useState(Math.floor(seconds / 60))
  const [rest, setRest] = useState(seconds % 60)
  const leave = () => {
    const next = Math.max(1, minutes * 60 + rest)
    if (next !== seconds) onChange(next)
  }
  const field = (label: string, value: number, most: number, set: (value: number) => void) => (
    <label>
      <input
        type="number"
        min={0}
        max={most}
        value={value}
        aria-label={label}
        onChange={(event) => set(within(event.target.value, most))}
        onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      />
      {label}
    </label>
  )
  // Both are one length, and a new one draws them anew: whoever goes on from one to the other would lose the keyboard.
  return (
    <fieldset
      className={styles.duration}
      aria-label="Length"
      onBlur={({ currentTarget, relatedTarget }) => currentTarget.contains(relatedTarget) || leave()}
    >
      {field('min', minutes, 999, setMinutes)}
      {field('sec', rest, 59, setRest)}
    </fieldset>
  )
}
