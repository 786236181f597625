import { Button } from '../lib/kit/Button.tsx'
import { WaitingCard } from '../lib/kit/WaitingCard.tsx'
import styles from './CallWindow.module.css'
import { calledName } from './callState.ts'
import { useReturnStore } from './returnStore.ts'

export default function ReturnCard() {
  const { room, call, goBack, dismiss } = useReturnStore()
  const title = room ? room.title : `Your call with ${calledName(call?.peer ?? null, 'someone')}`
  return (
    <WaitingCard label={title} testId="way-back" onClose={() => void dismiss()}>
      <div className={styles.card}>
        <div className={styles.caller}>
          <div>
            <strong>{title}</strong>
            <p>The window closed in the middle of it.</p>
          </div>
        </div>
        <footer className={styles.answers}>
          <Button onClick={() => void dismiss()}>Not now</Button>
          <Button tone="primary" icon={call?.media === 'audio' ? 'call' : 'videocam'} onClick={() => void goBack()}>
            {room ? 'Rejoin' : 'Call again'}
          </Button>
        </footer>
      </div>
    </WaitingCard>
  )
}
