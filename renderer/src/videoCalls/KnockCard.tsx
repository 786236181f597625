import { Avatar, colourOfPerson } from '../lib/kit/Avatar.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { WaitingCard } from '../lib/kit/WaitingCard.tsx'
import styles from './CallWindow.module.css'
import { calledName } from './callState.ts'
import { useKnockStore } from './knockStore.ts'

export default function KnockCard() {
  const { incoming, reply, callBack, dismiss } = useKnockStore()
  if (!incoming) return null
  const name = calledName(incoming.from, 'Someone')
  return (
    <WaitingCard label={`${name} knocked`} testId="knock" onClose={dismiss}>
      <div className={styles.card}>
        <div className={styles.knock}>
          <Avatar name={name} colour={colourOfPerson(incoming.from.handle || name)} named={false} />
          <div>
            <strong>{name} knocked</strong>
            <p>{incoming.note || 'wants to reach you'}</p>
            <footer>
              <Button onClick={() => void reply()}>Reply</Button>
              <Button tone="plain" onClick={() => void callBack()}>
                Call back
              </Button>
            </footer>
          </div>
          <IconButton small icon="close" label="Dismiss" onClick={dismiss} />
        </div>
      </div>
    </WaitingCard>
  )
}
