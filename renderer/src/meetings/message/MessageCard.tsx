// A message that is being recorded or sent.
import { useEffect, useReducer } from 'react'
import { formatElapsed } from '../../../../shared/meetings/records.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { WaitingCard } from '../../lib/kit/WaitingCard.tsx'
import { StreamVideo } from '../../lib/peers/StreamVideo.tsx'
import styles from './MessageCard.module.css'
import { discardMessage, sendMessage } from './messageRecorder.ts'
import { useMessageRecorder } from './recorderStore.ts'

export default function MessageCard() {
  const { status, teammate, startedAt, preview, error } = useMessageRecorder()
  const [, tick] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    const clock = setInterval(tick, 1000)
    return () => clearInterval(clock)
  }, [])
  const title = {
    recording: `Recording for ${teammate?.name} · ${formatElapsed(Date.now() - startedAt)}`,
    sending: `Sending to ${teammate?.name}…`,
    kept: 'Your message is kept',
  }
  return (
    <WaitingCard label="Recorded message" testId="message-recording">
      <DialogSurface
        title={title[status as keyof typeof title] ?? ''}
        width={320}
        actions={
          status !== 'sending' && (
            <>
              <Button onClick={discardMessage}>Discard</Button>
              <Button tone="primary" icon="send" onClick={() => void sendMessage()}>
                {status === 'kept' ? 'Try again' : 'Send'}
              </Button>
            </>
          )
        }
      >
        {preview && (
          <div className={styles.preview}>
            <StreamVideo stream={preview} muted mirrored />
          </div>
        )}
        {error && <p role="alert">{error}</p>}
      </DialogSurface>
    </WaitingCard>
  )
}
