import { useEffect } from 'react'
import { Button } from '../../lib/kit/Button.tsx'
import { WaitingCard } from '../../lib/kit/WaitingCard.tsx'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { sendRealtimeFrame } from '../../lib/realtime/socket.ts'
import { personName } from '../../lib/services/personName.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './room.module.css'
import { useMeetingRoomStore } from './roomStore.ts'

const ASK_EVERY_MS = 10_000

export default function InviteCard() {
  const { incomingInvite, acceptInvite, dismissInvite, status } = useMeetingRoomStore()
  const roomId = incomingInvite?.roomId
  // It goes when the meeting is over, also when that was while the line was cut or the computer slept.
  useEffect(() => {
    if (!roomId) return
    const ask = () => sendRealtimeFrame({ type: 'meetingInviteOpen', payload: { roomId } })
    const timer = setInterval(ask, ASK_EVERY_MS)
    const stop = onRealtime('reconnect', ask)
    return () => {
      clearInterval(timer)
      stop()
    }
  }, [roomId])
  if (!incomingInvite) return null
  const { from, title } = incomingInvite
  const accept = async () => {
    useViewStore.getState().goMeetings()
    await acceptInvite()
  }
  return (
    <WaitingCard label="Meeting invite" testId="room-invite" onClose={dismissInvite}>
      <div className={styles.card}>
        <header>
          <strong>Meeting invite</strong>
        </header>
        <p>
          {personName(from) || 'Someone'} invited you to {title ?? 'a meeting'}.
          {status !== 'idle' && ' You leave your present meeting to join.'}
        </p>
        <footer className={styles.answers}>
          <Button onClick={dismissInvite}>Not now</Button>
          <Button tone="primary" icon="videocam" onClick={() => void accept()}>
            Join
          </Button>
        </footer>
      </div>
    </WaitingCard>
  )
}
