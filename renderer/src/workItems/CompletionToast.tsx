// The offer to close an item that seems to be finished. Enter takes it, Escape refuses it for good; left alone it goes by itself.
import { useEffect } from 'react'
import { cutText } from '../../../shared/cutText.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { FloatingCard } from '../lib/view/FloatingCard.tsx'
import styles from './CompletionToast.module.css'
import { closeTask } from './closeTask.ts'
import { useCompletionOfferStore } from './completionOffers.ts'

/** The mark behind it must be seen: without it the card would say that the item is closed. */
const LONGEST_TITLE = 60
const TYPED_INTO = 'input, textarea, select, iframe, controlledframe, [contenteditable]:not([contenteditable=false])'
const PRESSED = `${TYPED_INTO}, button, a, summary, [tabindex="0"]`

/** Keys that belong to whatever has the focus, or to something that lies above. */
function isTaken(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.isComposing || document.querySelector('[role=dialog], [role=alertdialog], [role=menu]')) return true
  return Boolean(document.activeElement?.closest(event.key === 'Enter' ? PRESSED : TYPED_INTO))
}

export default function CompletionToast() {
  const offer = useCompletionOfferStore((state) => state.offer)

  useEffect(() => {
    if (!offer) return
    const onKey = (event: KeyboardEvent) => {
      if ((event.key !== 'Enter' && event.key !== 'Escape') || isTaken(event)) return
      event.preventDefault()
      if (event.key === 'Enter') void accept()
      else useCompletionOfferStore.getState().resolve('dismissed')
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [offer])

  if (!offer) return null
  const { title, verbLabel, reason } = offer
  return (
    <FloatingCard priority="question" className={styles.card} role="status" data-testid="completion-toast">
      <SymbolIcon name="check_circle" size={20} className={styles.icon} />
      <p>
        <b>
          {verbLabel}: “{title.length > LONGEST_TITLE ? `${cutText(title, LONGEST_TITLE)}…` : title}”?
        </b>
        <span>{reason}</span>
      </p>
      <Button tone="soft" data-tip={`${verbLabel} — or press Enter`} onClick={accept}>
        {verbLabel} ↵
      </Button>
      <IconButton
        small
        icon="close"
        label="Not done — never ask about this pairing again (Esc)"
        onClick={() => useCompletionOfferStore.getState().resolve('dismissed')}
      />
    </FloatingCard>
  )
}

async function accept(): Promise<void> {
  const { offer, resolve } = useCompletionOfferStore.getState()
  if (!offer) return
  resolve('completed')
  const item = useWorkItemStore.getState().items.find(({ id }) => id === offer.itemId)
  if (item) await closeTask(item, offer.verbState)
}
