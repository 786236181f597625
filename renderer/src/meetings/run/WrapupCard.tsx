// What came out of a meeting, while nobody looks at it.
import { Button } from '../../lib/kit/Button.tsx'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { WaitingCard } from '../../lib/kit/WaitingCard.tsx'
import { useWrapupStore } from './wrapup.ts'

export default function WrapupCard() {
  const { status, title, error, dismiss, lookAtIt } = useWrapupStore()
  const state = status === 'processing' ? 'It is being written down…' : 'It is written down.'
  return (
    <WaitingCard label="Wrap-up" testId="wrapup-waits">
      <DialogSurface
        title={title || 'Conversation'}
        width={320}
        actions={
          <>
            <Button onClick={dismiss}>Close</Button>
            <Button tone="primary" onClick={lookAtIt}>
              Look at it
            </Button>
          </>
        }
      >
        <p>{error ?? state}</p>
      </DialogSurface>
    </WaitingCard>
  )
}
