// What a running session shows: what it is for, the time that is left, and at the end a card that leaves both ways open.
import { useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { playConfirmCue, playDismissCue, playSuccessChime } from '../../lib/sound/sounds.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { formatMinutes } from '../insights/summary.ts'
import { describeEnd } from './describeEnd.ts'
import { SESSION_PLACE } from './SessionPlace.tsx'
import styles from './session.module.css'

const AWAY_SEC = 60
const FIVE = 300
const CHOICES = [
  [300, 'Keep going · 5 more'],
  [900, '15 min'],
  [1500, '25 min (pomodoro)'],
] as const

function tellNotSaved(error: unknown) {
  console.error('[focus] the session could not be saved', error)
  showNotice({ text: 'The session could not be saved. Please try again.', icon: 'error' }, 8000)
}

const clock = (seconds: number) => `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`

export default function FocusSessionOverlay() {
  const { active, remainingSec, pausedSeconds, isEngaged, renewedCount, activeSeconds, earlier, finish, renew } = useFocusSessionStore()
  const desk = useNodeStore(({ nodes }) => nodes.find(({ id }) => id === active?.taskId))
  const title = desk?.title || 'this task'
  const isOnDesk = useViewStore(({ view }) => view.kind === 'task' && view.taskId === desk?.id)
  const isOver = active !== null && remainingSec === 0
  const told = useRef('')
  const [asking, setAsking] = useState(false)

  useEffect(() => {
    document.documentElement.classList.add('focus-session-active')
    return () => document.documentElement.classList.remove('focus-session-active')
  }, [])
  useEffect(() => {
    if (!active || !isOver || told.current === active.id) return
    told.current = active.id
    playSuccessChime()
    setAsking(true)
  }, [active, isOver])

  if (!active) return null
  const renewed = renewedCount ? ` · renewed ${renewedCount}×` : ''
  const away = pausedSeconds >= AWAY_SEC ? ` · ${formatMinutes(Math.floor(pausedSeconds / 60))} away` : ''
  const hint = isEngaged
    ? `Focus session on "${title}"${renewed}`
    : `Paused — focus window not active. Switch back to "${title}" to resume.`
  const end = () => {
    playDismissCue()
    finish('abandoned').catch(tellNotSaved)
  }
  const settle = () => {
    playConfirmCue()
    setAsking(false)
    finish('done').catch(tellNotSaved)
  }
  const goOn = (seconds: number) => {
    playConfirmCue()
    setAsking(false)
    renew(seconds).catch(tellNotSaved)
  }
  const openDesk = () => {
    if (!desk) return
    useNodeStore.getState().setActive(desk.id)
    useViewStore.getState().goTask(desk.id)
  }
  const place = document.getElementById(SESSION_PLACE)
  const pills = (
    <div className={styles.pills} data-testid="focus-session">
      {/* Beside the desk's own name it would say nothing new. */}
      {desk && !isOnDesk && (
        <button type="button" className={styles.pill} data-tip={`Current objective: ${title}. Open it`} onClick={openDesk}>
          <small>Objective</small>
          <span className={styles.title}>{title}</span>
        </button>
      )}
      <div className={join(styles.pill, isOver && styles.over, !isEngaged && !isOver && styles.paused)} title={hint} role="timer">
        {isOver ? (
          <strong>{active.plannedSeconds === FIVE ? '5 minutes done' : `${Math.round(active.plannedSeconds / 60)} minutes done`}</strong>
        ) : (
          <>
            {isEngaged ? <i className={styles.dot} /> : <SymbolIcon name="pause" size={14} />}
            <strong>{clock(remainingSec)}</strong>
            {!isEngaged && <small>paused{away}</small>}
          </>
        )}
        {renewed && <small>{renewed.trim()}</small>}
        <IconButton small icon="close" label="End session early (no shame)" onClick={end} />
      </div>
    </div>
  )
  return (
    <>
      {place ? createPortal(pills, place) : pills}
      {asking && (
        <Dialog
          title={describeEnd(earlier, active.plannedSeconds)}
          width={400}
          onClose={settle}
          waits
          testId="focus-session-done"
          actions={
            <Button tone="primary" onClick={settle}>
              Done for now
            </Button>
          }
        >
          <p>
            You showed up — that's the win. ({Math.floor((activeSeconds + earlier.reduce((sum, part) => sum + part.active, 0)) / 60)}m on{' '}
            {title})
          </p>
          <div className={styles.choices}>
            {CHOICES.map(([seconds, label]) => (
              <Button key={seconds} onClick={() => goOn(seconds)}>
                {label}
              </Button>
            ))}
          </div>
          <small className={styles.footer}>No streak to break. Both choices count as a win.</small>
        </Dialog>
      )}
    </>
  )
}
