// Four short questions, and then a home screen to match. It needs no AI; with one, the proposal can be looked at once more.
import { useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { join } from '../../lib/kit/join.ts'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { toneStyle } from '../../lib/kit/tones.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { commitWithUndo, homeSlots } from '../layout/layoutStore.ts'
import { HomePlanPreview } from './HomePlanPreview.tsx'
import { type Answers, applyHomePlan, planFromAnswers } from './homePlan.ts'
import { QUESTIONS } from './questions.ts'
import styles from './SetupInterview.module.css'
import { useSecondLook } from './secondLook.ts'

const PREVIEW = { cols: 12, cell: 76, gap: 12, maxWidth: 440, maxHeight: 230 }

export function SetupInterview({ onClose }: { onClose: () => void }) {
  const [step, setStep] = useState(0)
  const [answers, setAnswers, forgetAnswers] = useKeptWords<Answers>('home interview', { choices: {}, other: {} })
  const end = useRef<HTMLDivElement>(null)
  const question = QUESTIONS[step]
  useEffect(() => {
    if (step && step < QUESTIONS.length) end.current?.scrollIntoView({ block: 'end' })
  }, [step])

  const chosen = (question && answers.choices[question.id]) ?? []
  const own = (question && answers.other[question.id]) ?? ''
  const isAnswered = chosen.length > 0 || own.trim() !== ''
  const toggle = (id: string) => {
    if (!question) return
    const next = chosen.includes(id) ? chosen.filter((one) => one !== id) : [...chosen, id]
    setAnswers({ ...answers, choices: { ...answers.choices, [question.id]: next } })
  }
  const second = useSecondLook(answers)
  const plan = question ? null : (second.plan ?? planFromAnswers(QUESTIONS, answers))
  const slots = plan && applyHomePlan(plan, homeSlots('home'))
  const use = () => {
    if (slots) commitWithUndo('home', slots, 'Set up your home', { toastIcon: 'auto_awesome' })
    forgetAnswers()
    onClose()
  }
  return (
    <Dialog
      title="Set up for me"
      width={520}
      testId="home-interview"
      onClose={onClose}
      actions={
        <>
          {step > 0 && (
            <Button
              tone="plain"
              onClick={() => {
                second.forget()
                setStep(step - 1)
              }}
            >
              Back
            </Button>
          )}
          {question ? (
            <Button tone={isAnswered ? 'primary' : undefined} onClick={() => setStep(step + 1)}>
              {isAnswered ? 'Next' : 'Skip'}
            </Button>
          ) : (
            <>
              <Button tone="plain" icon="auto_awesome" disabled={second.isBusy} onClick={() => plan && void second.ask(plan)}>
                {second.isBusy ? 'Looking…' : 'Improve with AI'}
              </Button>
              <Button tone="primary" onClick={use}>
                Use this home
              </Button>
            </>
          )}
        </>
      }
    >
      <div className={styles.talk}>
        {QUESTIONS.slice(0, question ? step : 0).map(({ id, prompt, options }) => {
          const said = options.filter((option) => answers.choices[id]?.includes(option.id)).map(({ label }) => label)
          return (
            <div key={id} className={styles.turn}>
              <Asked>{prompt}</Asked>
              <p className={styles.said}>{[...said, answers.other[id]?.trim()].filter(Boolean).join(', ') || 'Skipped'}</p>
            </div>
          )
        })}
        {question && (
          <div className={styles.turn} key={question.id}>
            <Asked>{question.prompt}</Asked>
            <div className={styles.choices}>
              {question.options.map(({ id, label }) => (
                <button
                  key={id}
                  type="button"
                  aria-pressed={chosen.includes(id)}
                  className={join(styles.choice, chosen.includes(id) && styles.on)}
                  onClick={() => toggle(id)}
                >
                  {chosen.includes(id) && <SymbolIcon name="check" size={16} />}
                  {label}
                </button>
              ))}
            </div>
            <input
              type="text"
              className="zv-field"
              aria-label="In your own words"
              placeholder="Or in your own words"
              value={own}
              onChange={(event) => setAnswers({ ...answers, other: { ...answers.other, [question.id]: event.target.value } })}
              onKeyDown={(event) => {
                if (event.key === 'Enter' && !event.nativeEvent.isComposing) setStep(step + 1)
              }}
            />
          </div>
        )}
        {plan && slots && (
          <div className={styles.turn}>
            <Asked>This could be your home. You can change every card later.</Asked>
            <div className={styles.preview}>
              <HomePlanPreview {...PREVIEW} slots={slots}>
                {({ widget }) => {
                  const { name, icon, tint } = homeWidgetDef(widget)
                  return (
                    <div className={styles.card}>
                      <SymbolIcon name={icon} size={26} style={toneStyle(tint)} />
                      {name}
                    </div>
                  )
                }}
              </HomePlanPreview>
            </div>
            {second.note && <p role="status">{second.note}</p>}
            <ul className={styles.reasons}>
              {plan.widgets.map(({ widget, reason }) => (
                <li key={widget}>
                  <b>{homeWidgetDef(widget).name}</b> {reason}
                </li>
              ))}
            </ul>
          </div>
        )}
        <div ref={end} />
      </div>
    </Dialog>
  )
}

const Asked = ({ children }: { children: string }) => (
  <p className={styles.asked}>
    <span>
      <SymbolIcon name="auto_awesome" size={14} />
    </span>
    {children}
  </p>
)
