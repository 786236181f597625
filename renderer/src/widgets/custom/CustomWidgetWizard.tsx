// A few questions about a custom widget, one at a time, laid over the widget itself.
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { answerText } from '../../../../shared/customWidgets/brief.ts'
import { WIDGET_BRIEF_QUESTIONS, type WidgetBriefAnswers, type WidgetBriefQuestion } from '../../../../shared/customWidgets/questions.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import styles from './custom.module.css'

const NEXT_MS = 140
const LAST = WIDGET_BRIEF_QUESTIONS.length

export interface WizardProps {
  widgetId: string
  initial: WidgetBriefAnswers
  mode: 'build' | 'edit'
  onCancel: () => void
  /** Until they are forgotten, the answers stand here again the next time. */
  onDone: (answers: WidgetBriefAnswers, forget: () => void) => void
}

export function CustomWidgetWizard({ widgetId, initial, mode, onCancel, onDone }: WizardProps) {
  const [answers, setAnswers, forgetAnswers] = useKeptWords(`questions ${widgetId}`, initial)
  const [step, setStep] = useState(0)
  /** The user's own words while they are typed; null: the box is closed. */
  const [own, setOwn] = useState<string | null>(null)
  const next = useRef<ReturnType<typeof setTimeout>>(undefined)
  const panel = useRef<HTMLElement>(null)
  useEffect(() => () => clearTimeout(next.current), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step begins with the keyboard inside
  useEffect(() => {
    if (!panel.current?.contains(document.activeElement)) panel.current?.focus({ preventScroll: true })
  }, [step])

  const isWriting = own !== null
  const room = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // The browser's own way would move the desk as well.
    if (isWriting && room.current) room.current.scrollTop = room.current.scrollHeight
  }, [isWriting])

  const question = WIDGET_BRIEF_QUESTIONS[step]
  const go = (to: number) => {
    clearTimeout(next.current)
    setOwn(null)
    setStep(Math.min(LAST, Math.max(0, to)))
  }
  const choose = ({ id, multi }: WidgetBriefQuestion, option: string) => {
    clearTimeout(next.current)
    setAnswers((before) => {
      const chosen = before.choices[id] ?? []
      const choice = !multi ? [option] : chosen.includes(option) ? chosen.filter((one) => one !== option) : [...chosen, option]
      return { ...before, choices: { ...before.choices, [id]: choice } }
    })
    if (!multi) next.current = setTimeout(() => go(step + 1), NEXT_MS)
  }
  const keepWords = (id: string) => {
    if (!own?.trim()) return
    setAnswers((before) => ({ ...before, other: { ...before.other, [id]: own.trim() } }))
    setOwn(null)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key !== 'Escape') return
    event.preventDefault()
    if (own === null) onCancel()
    else setOwn(null)
  }
  const words = question && answers.other[question.id]
  const summary = WIDGET_BRIEF_QUESTIONS.flatMap(({ id, prompt }) => {
    const text = answerText(answers, id)
    return text ? [{ id, prompt, text }] : []
  })
  const title = mode === 'build' ? 'Build a work widget' : 'Change this work widget'
  return (
    <section ref={panel} className={styles.wizard} role="dialog" aria-label={title} tabIndex={-1} onKeyDown={onKeyDown}>
      <header>
        <strong>{title}</strong>
        <small>{question ? `${step + 1} / ${LAST}` : 'Review'}</small>
        <IconButton small icon="close" label="Close" onClick={onCancel} />
      </header>
      {question ? (
        <div ref={room} className={styles.question}>
          <h3>{question.prompt}</h3>
          {question.why && <p>{question.why}</p>}
          <div className={styles.options}>
            {question.options.map(({ id, label, hint }) => (
              <button
                key={id}
                type="button"
                aria-pressed={answers.choices[question.id]?.includes(id) ?? false}
                onClick={() => choose(question, id)}
              >
                <span>{label}</span>
                {hint && <small>{hint}</small>}
              </button>
            ))}
          </div>
          {words && own === null && <blockquote>“{words}”</blockquote>}
          {own === null ? (
            <button type="button" className={styles.other} onClick={() => setOwn(words ?? '')}>
              {words ? 'Edit what you wrote' : 'Something else…'}
            </button>
          ) : (
            <div className={styles.own}>
              <textarea
                // biome-ignore lint/a11y/noAutofocus: it was just asked for
                autoFocus
                className="zv-field"
                rows={2}
                aria-label="In your own words"
                placeholder={question.otherPlaceholder}
                value={own}
                onChange={(event) => setOwn(event.target.value)}
                onKeyDown={(event) => {
                  if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
                  event.preventDefault()
                  keepWords(question.id)
                }}
              />
              <div className={styles.line}>
                <Button small tone="soft" disabled={!own.trim()} onClick={() => keepWords(question.id)}>
                  Add
                </Button>
                <Button small tone="plain" onClick={() => setOwn(null)}>
                  Cancel
                </Button>
              </div>
            </div>
          )}
        </div>
      ) : (
        <div className={styles.question}>
          <h3>{mode === 'build' ? 'Ready to build' : 'Ready to change it'}</h3>
          {summary.length ? (
            <dl>
              {summary.map(({ id, prompt, text }) => (
                <div key={id}>
                  <dt>{prompt}</dt>
                  <dd>{text}</dd>
                </div>
              ))}
            </dl>
          ) : (
            <p>You skipped every question — I will build something general.</p>
          )}
          <p>
            {mode === 'build'
              ? 'It will start empty — no made-up rows — and you can change any of this afterwards.'
              : 'The current version is kept, so you can revert if this is worse.'}
          </p>
        </div>
      )}
      <footer>
        {step > 0 && (
          <Button small tone="plain" onClick={() => go(step - 1)}>
            Back
          </Button>
        )}
        <span />
        {question ? (
          <>
            <Button small tone="plain" onClick={() => go(step + 1)}>
              Skip
            </Button>
            <Button small onClick={() => go(step + 1)}>
              Next
            </Button>
          </>
        ) : (
          <Button small tone="primary" icon="auto_awesome" onClick={() => onDone(answers, forgetAnswers)}>
            {mode === 'build' ? 'Build it' : 'Update work widget'}
          </Button>
        )}
      </footer>
    </section>
  )
}
