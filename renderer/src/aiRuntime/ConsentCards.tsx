// Asks, in the lower right corner, whether one request may leave this computer. Work in the background asks too, so the
// cards take no focus and block nothing.
import { useLayoutEffect, useRef } from 'react'
import { openSettings } from '../lib/catalogue/settingsSections.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Card } from '../lib/kit/Card.tsx'
import styles from './ConsentCards.module.css'
import { type ConsentQuestion, useConsentStore } from './consent.ts'

/** Notices in the same corner stand above the cards. */
function useNoticeLift() {
  const element = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const root = document.documentElement.style
    const cards = element.current
    if (!cards) return
    // Its own margin lies inside the height twice, the gap to a notice is added once.
    const lift = () => root.setProperty('--zv-notice-lift', `calc(${cards.offsetHeight}px - 2 * var(--space-16) + var(--space-12))`)
    const watch = new ResizeObserver(lift)
    watch.observe(cards)
    lift()
    return () => {
      watch.disconnect()
      root.removeProperty('--zv-notice-lift')
    }
  }, [])
  return element
}

function ConsentCard({ id, featureLabel, reason, cloudAvailable }: ConsentQuestion) {
  const reply = useConsentStore((state) => state.reply)
  return (
    <Card
      className={styles.card}
      icon="cloud_lock"
      title={cloudAvailable ? 'Send this request to the cloud?' : 'This needs cloud AI'}
      aria-label={`A question about ${featureLabel}`}
    >
      <p>{reason.startsWith(featureLabel) ? reason : `${featureLabel}: ${reason}`}</p>
      <div className={styles.buttons}>
        <Button tone="plain" onClick={() => reply(id, false)}>
          Not now
        </Button>
        {cloudAvailable ? (
          <Button tone="primary" onClick={() => reply(id, true)}>
            Use cloud for this request
          </Button>
        ) : (
          <Button
            onClick={() => {
              reply(id, false)
              openSettings('ai')
            }}
          >
            Open AI settings
          </Button>
        )}
      </div>
    </Card>
  )
}

export default function ConsentCards() {
  const questions = useConsentStore((state) => state.questions)
  const element = useNoticeLift()
  return (
    <section ref={element} className={styles.cards} aria-label="Questions from AI" aria-live="polite" data-floating-panel="">
      {questions.map((question) => (
        <ConsentCard key={question.id} {...question} />
      ))}
    </section>
  )
}
