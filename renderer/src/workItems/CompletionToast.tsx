// The offer to close an item that seems to be finished. Enter takes it, Escape refuses it for good; left alone it goes by itself.
import { useEffect, useLayoutEffect, useRef } from 'react'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { join } from '../lib/kit/join.ts'
import { toStyleLength } from '../lib/kit/place.ts'
import { useWorkItemStore } from '../lib/stores/workItems.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import styles from './CompletionToast.module.css'
import { closeTask } from './closeTask.ts'
import { useCompletionOfferStore } from './completionOffers.ts'

const TYPED_INTO = 'input, textarea, select, iframe, controlledframe, [contenteditable]:not([contenteditable=false])'
const PRESSED = `${TYPED_INTO}, button, a, summary, [tabindex="0"]`

/** Keys that belong to whatever has the focus, or to something that lies above. */
function isTaken(event: KeyboardEvent): boolean {
  if (event.defaultPrevented || event.isComposing || document.querySelector('[role=dialog], [role=alertdialog], [role=menu]')) return true
  return Boolean(document.activeElement?.closest(event.key === 'Enter' ? PRESSED : TYPED_INTO))
}

export default function CompletionToast() {
  const offer = useCompletionOfferStore((state) => state.offer)
  const undoShown = useUndoStore((state) => state.toast !== null)
  const card = useRef<HTMLDivElement>(null)

  // Notices stand above the card while it shows.
  useLayoutEffect(() => {
    const { style } = document.documentElement
    if (offer && card.current) style.setProperty('--zv-notice-lift', `${toStyleLength(card.current.getBoundingClientRect().height) + 8}px`)
    return () => void style.removeProperty('--zv-notice-lift')
  }, [offer])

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
    <div
      ref={card}
      className={join(styles.card, undoShown && styles.above)}
      role="status"
      data-testid="completion-toast"
      data-floating-panel=""
    >
      <SymbolIcon name="check_circle" size={20} className={styles.icon} />
      <p>
        <b>
          {verbLabel}: “{title}”?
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
    </div>
  )
}

async function accept(): Promise<void> {
  const { offer, resolve } = useCompletionOfferStore.getState()
  if (!offer) return
  resolve('completed')
  const item = useWorkItemStore.getState().items.find(({ id }) => id === offer.itemId)
  if (item) await closeTask(item, offer.verbState)
}
