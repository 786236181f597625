// Five minutes to get going.
import { Button } from '../../lib/kit/Button.tsx'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { HomeActionTile } from '../actions/HomeActionTile.tsx'
import type { HomeSize } from '../types.ts'
import styles from './FocusTimerCard.module.css'
import { HomeCard } from './HomeCard.tsx'

const SECONDS = 300

export function clockText(seconds: number): string {
  const left = Math.max(0, Math.floor(seconds))
  return `${Math.floor(left / 60)}:${String(left % 60).padStart(2, '0')}`
}

const start = () => useFocusSessionStore.getState().start(null, SECONDS, '5min')
const end = () => useFocusSessionStore.getState().finish('done')

export function FocusTimerCard({ size = 'sm' }: { size?: HomeSize }) {
  const running = useFocusSessionStore((state) => state.active !== null)
  const engaged = useFocusSessionStore((state) => state.isEngaged)
  const remaining = useFocusSessionStore((state) => state.remainingSec)
  const clock = clockText(running ? remaining : SECONDS)
  if (size === 'icon') {
    return (
      <HomeActionTile
        name={running ? clock : 'Focus'}
        label={running ? 'End focus session' : 'Start 5 minute focus'}
        icon="timer"
        tone="teal"
        entity={{ kind: 'action', id: 'focus-timer' }}
        testid={running ? 'home-focus-timer-stop' : 'home-focus-timer-start'}
        onPress={running ? end : start}
      />
    )
  }
  return (
    <HomeCard title="Focus timer" icon="timer" tone="teal" data-testid="home-focus-timer">
      {running && <b className={styles.clock}>{clock}</b>}
      <p className={styles.line}>
        {running
          ? engaged
            ? 'Focus session running. Hold the line.'
            : 'Paused while you are elsewhere.'
          : 'Five minutes. Just start, that is the whole trick.'}
      </p>
      <Button
        className={styles.button}
        aria-pressed={running}
        data-testid={running ? 'home-focus-timer-stop' : 'home-focus-timer-start'}
        onClick={running ? end : start}
      >
        {running ? 'End' : 'Start 5 min'}
      </Button>
    </HomeCard>
  )
}
