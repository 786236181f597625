// Asks, in the lower right corner, whether one request may leave this computer. Work in the background asks too, so the
// cards take no focus and block nothing.
import { openSettings } from '../lib/catalogue/settingsSections.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Card } from '../lib/kit/Card.tsx'
import { FloatingCard } from '../lib/view/FloatingCard.tsx'
import styles from './ConsentCards.module.css'
import { type ConsentQuestion, useConsentStore } from './consent.ts'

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
  return (
    <section aria-label="Questions from AI" aria-live="polite">
      {questions.map((question) => (
        <FloatingCard key={question.id} priority="question" className={styles.place}>
          <ConsentCard {...question} />
        </FloatingCard>
      ))}
    </section>
  )
}
