// Offers a new tour from the corner, when nothing else wants an answer.
import { useRef } from 'react'
import { EntityIcon } from '../lib/catalogue/EntityIcon.tsx'
import { toolBrandMarkFor } from '../lib/catalogue/entityVisual.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { useNoOtherModalOpen } from '../lib/prompt/useNoOtherModalOpen.ts'
import { CARD_PRIORITY, useFloatingCardSlot } from '../lib/view/floatingCards.ts'
import styles from './onboarding.module.css'
import { useOnboardingStore } from './onboardingStore.ts'
import { findTour, lengthOf, type OnboardingModule } from './tours.ts'

export function TourMark({ tour, size }: { tour: OnboardingModule; size: number }) {
  const mark = toolBrandMarkFor(tour.id)
  return mark ? <EntityIcon {...mark} size={size} fallback={tour.icon} /> : <SymbolIcon name={tour.icon} size={size} />
}

export default function FeatureSpotlightPopup() {
  const { pendingFeatureId, activeModuleId, dismissPending, start } = useOnboardingStore()
  const isFree = useNoOtherModalOpen('feature-spotlight', 750)
  const card = useRef<HTMLElement>(null)
  const tour = findTour(pendingFeatureId)
  const isOpen = tour !== undefined && activeModuleId === null && isFree
  const { bottom, right, visible } = useFloatingCardSlot('feature-spotlight', CARD_PRIORITY.featureSpotlight, isOpen, card)
  if (!tour || !isOpen) return null
  return (
    <section
      ref={card}
      aria-label={`New: ${tour.title}`}
      className={styles.popup}
      style={{ bottom, right }}
      data-hidden={!visible || undefined}
    >
      <TourMark tour={tour} size={24} />
      <div>
        <small>New</small>
        <b>{tour.title}</b>
        {tour.subtitle && <p>{tour.subtitle}</p>}
        <footer>
          <Button small tone="soft" onClick={() => start(tour.id)}>
            Take the {lengthOf(tour)} tour
          </Button>
          <Button small tone="plain" onClick={dismissPending}>
            Later
          </Button>
        </footer>
      </div>
      <IconButton small icon="close" label="Dismiss" onClick={dismissPending} />
    </section>
  )
}
