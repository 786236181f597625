// A tour: one card at a time beside what it speaks of. Escape leaves it at any moment.
import { type CSSProperties, useEffect, useLayoutEffect, useState } from 'react'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { toStyleLength } from '../lib/kit/place.ts'
import styles from './onboarding.module.css'
import { useOnboardingStore } from './onboardingStore.ts'
import { findTour, lengthOf } from './tours.ts'

const MOST_FRAMES = 40
const CARD = { width: 360, height: 210 }
const ROOM_BELOW = 220
const RING = 8

interface Box {
  left: number
  top: number
  width: number
  height: number
}
/** Where the element is, in lengths of the page; null while it is not there. */
function useSpotlight(id: string | undefined): Box | null {
  const [box, setBox] = useState<Box | null>(null)
  useLayoutEffect(() => {
    let frame = 0
    let tries = 0
    const measure = () => {
      const found = id ? document.querySelector(`[data-testid="${CSS.escape(id)}"]`)?.getBoundingClientRect() : undefined
      const isShown = found && found.width > 0
      setBox(
        isShown
          ? {
              left: toStyleLength(found.left),
              top: toStyleLength(found.top),
              width: toStyleLength(found.width),
              height: toStyleLength(found.height),
            }
          : null,
      )
      return isShown
    }
    const look = () => {
      if (!measure() && id && tries++ < MOST_FRAMES) frame = requestAnimationFrame(look)
    }
    look()
    addEventListener('resize', measure)
    addEventListener('scroll', measure, true)
    return () => {
      cancelAnimationFrame(frame)
      removeEventListener('resize', measure)
      removeEventListener('scroll', measure, true)
    }
  }, [id])
  return box
}

export function placeCard(box: Box | null, window: { width: number; height: number }): CSSProperties {
  if (!box) return { bottom: 28, left: '50%', translate: '-50%' }
  const below = box.top + box.height + 12
  const fits = window.height - (box.top + box.height) > ROOM_BELOW
  const top = fits ? below : Math.max(16, box.top - 12 - CARD.height)
  return { top, left: Math.max(16, Math.min(box.left, window.width - CARD.width - 20)) }
}

export default function OnboardingStepTour() {
  const { activeModuleId, activeStep, next, prev, skip } = useOnboardingStore()
  const tour = findTour(activeModuleId)
  const step = tour?.steps[activeStep]
  const box = useSpotlight(step?.spotlight)
  useEffect(() => {
    try {
      step?.go?.()
    } catch (error) {
      console.error('[tour] a step could not go where it leads:', error)
    }
  }, [step])
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopImmediatePropagation()
      skip()
    }
    addEventListener('keydown', onKey, true)
    return () => removeEventListener('keydown', onKey, true)
  }, [skip])
  if (!tour || !step) return null
  const isLast = activeStep === tour.steps.length - 1
  const window = { width: toStyleLength(innerWidth), height: toStyleLength(innerHeight) }
  return (
    <>
      {box ? (
        <div
          className={styles.ring}
          style={{ left: box.left - RING, top: box.top - RING, width: box.width + 2 * RING, height: box.height + 2 * RING }}
        />
      ) : (
        <div className={styles.dimmed} />
      )}
      <section role="dialog" aria-label={`${tour.title}: ${step.title}`} className={styles.card} style={placeCard(box, window)}>
        <header>
          <span className={styles.dots} aria-hidden>
            {tour.steps.map(({ title }, at) => (
              <i key={title} data-state={at === activeStep ? 'here' : at < activeStep ? 'seen' : 'ahead'} />
            ))}
          </span>
          <span>{lengthOf(tour)} tour</span>
        </header>
        <h2>
          <SymbolIcon name={step.icon} size={20} />
          {step.title}
        </h2>
        <p>{step.body}</p>
        <footer>
          <Button tone="plain" onClick={skip}>
            Skip
          </Button>
          <span />
          {activeStep > 0 && <Button onClick={prev}>Back</Button>}
          <Button tone="primary" autoFocus iconEnd={isLast || step.cta ? undefined : 'arrow_forward'} onClick={next}>
            {step.cta ?? (isLast ? 'Done' : 'Next')}
          </Button>
        </footer>
      </section>
    </>
  )
}
