// Two quiet words beside the work, never both at once: a way back into the desk, and a pause after a long run.
import { useEffect, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useNoOtherModalOpen } from '../../lib/prompt/useNoOtherModalOpen.ts'
import { openDeskId, useOpenDeskId } from '../../lib/services/openDesk.ts'
import { playConfirmCue, playDismissCue } from '../../lib/sound/sounds.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { FloatingCard } from '../../lib/view/FloatingCard.tsx'
import { formatMinutes } from '../insights/summary.ts'
import pills from '../session/session.module.css'
import { useDriftStore, useStreakStore } from './attention.ts'
import styles from './returning.module.css'

const HALF_AN_HOUR = 30 * 60_000
const inMinutes = (ms: number) => formatMinutes(Math.max(1, Math.round(ms / 60_000)))

export default function Reminders() {
  const free = useNoOtherModalOpen('reminders')
  const away = useDriftStore((state) => state.driftedForMs)
  const isStretching = useStreakStore((state) => state.stretchEndsAt !== null)
  const deskId = useOpenDeskId()
  if (!free) return null
  return (
    <FloatingCard priority="featureSpotlight" role="status" data-testid="reminders">
      {away !== null && deskId && !isStretching ? <WelcomeBackPrompt deskId={deskId} awayMs={away} /> : <StreakBreakBanner />}
    </FloatingCard>
  )
}

/** What was done in the half hour before the user left, told in the conversation that they see. */
async function tellTrail(deskId: string, awayMs: number) {
  const answer = await api.trail.summarize(deskId, Date.now() - awayMs - HALF_AN_HOUR).catch((error: unknown) => {
    return { ok: false as const, error: error instanceof Error ? error.message : String(error) }
  })
  const text = answer.ok
    ? answer.summary && `_(welcome back — here's where you were)_\n\n${answer.summary}`
    : answer.error && `Welcome back. (Couldn't load the trail: ${answer.error})`
  if (!text) return
  const { useChatStore } = await import('../../assistant/index.ts')
  const { conversationKey, pushAssistantMessage } = useChatStore.getState()
  pushAssistantMessage(conversationKey(), text, answer.ok)
  dispatchEvent(new Event('zv:open-assistant'))
}

export function WelcomeBackPrompt({ deskId, awayMs }: { deskId: string; awayMs: number }) {
  const [reading, setReading] = useState(false)
  const { dismiss } = useDriftStore.getState()
  async function bringBack() {
    if (reading) return
    setReading(true)
    playConfirmCue()
    try {
      await tellTrail(deskId, awayMs)
    } finally {
      const { widgets, focusOn } = useWidgetStore.getState()
      const own = openDeskId() === deskId ? widgets.filter(({ taskId, archived }) => taskId === deskId && !archived) : []
      const latest = own.sort((a, b) => b.updatedAt - a.updatedAt)[0]
      if (latest) focusOn(latest.id)
      dismiss()
    }
  }
  return (
    <div className={join(pills.pill, styles.pill)}>
      <span>
        <strong>Welcome back —</strong> you were away {inMinutes(awayMs)}
      </span>
      <Button small disabled={reading} onClick={() => void bringBack()}>
        {reading ? 'Reading…' : 'Bring me back'}
      </Button>
      <IconButton small icon="close" label="Dismiss" onClick={dismiss} />
    </div>
  )
}

export function StreakBreakBanner() {
  const { bannerVisible, currentRunMs, stretchEndsAt, snooze, stretch } = useStreakStore()
  if (stretchEndsAt !== null) return <Stretch endsAt={stretchEndsAt} />
  if (!bannerVisible) return null
  const keepGoing = () => {
    playDismissCue()
    snooze()
  }
  const begin = () => {
    playConfirmCue()
    stretch()
  }
  return (
    <div className={join(pills.pill, styles.pill)}>
      <span>
        <strong>You're on fire —</strong> {inMinutes(currentRunMs)} straight
      </span>
      <Button small onClick={begin}>
        3-min stretch
      </Button>
      <Button small tone="plain" onClick={keepGoing}>
        keep going
      </Button>
    </div>
  )
}

function Stretch({ endsAt }: { endsAt: number }) {
  const [now, setNow] = useState(Date.now)
  const left = Math.max(0, Math.ceil((endsAt - now) / 1000))
  const { reset } = useStreakStore.getState()
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  useEffect(() => {
    if (left) return
    playConfirmCue()
    reset()
  }, [left, reset])
  return (
    <div className={join(pills.pill, styles.pill)} role="timer">
      <span>
        <strong>Stretch, water, breathe</strong> {Math.floor(left / 60)}:{String(left % 60).padStart(2, '0')} remaining
      </span>
      <Button small onClick={reset}>
        done
      </Button>
    </div>
  )
}
