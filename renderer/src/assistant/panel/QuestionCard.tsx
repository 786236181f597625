// The one question that an answer asks back.
import { useState } from 'react'
import type { ChatQuestion } from '../../../../shared/assistant/types.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Radio } from '../../lib/kit/Check.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './panel.module.css'

interface QuestionCardProps {
  question: ChatQuestion
  disabled: boolean
  onAnswer: (option: string) => void
  onDismiss: () => void
  /** A plain strip above the composer. */
  docked?: boolean
}

export function QuestionCard({ question, disabled, onAnswer, onDismiss, docked }: QuestionCardProps) {
  const { prompt, options, allowFreeText } = question
  const [chosen, setChosen] = useState<string | null>(null)
  return (
    <section className={styles.question} data-docked={docked || undefined} data-testid="assistant-question">
      <header>
        <strong>{prompt}</strong>
        <IconButton
          small
          icon="close"
          label="Dismiss question"
          data-tip="Dismiss — answer in your own words below, or not at all"
          onClick={onDismiss}
        />
      </header>
      <div role="radiogroup" aria-label={prompt}>
        {options.map((option) => (
          <Radio key={option} name={prompt} checked={option === chosen} label={option} onChange={() => setChosen(option)} />
        ))}
      </div>
      <footer>
        <Button small tone="soft" aria-label="Send answer" disabled={disabled || !chosen} onClick={() => chosen && onAnswer(chosen)}>
          Send
        </Button>
        {allowFreeText && <small>Or describe it your own way below</small>}
      </footer>
    </section>
  )
}
