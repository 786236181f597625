// Lets an AI look at a proposed home once more. Whatever it names that this home does not offer is left out.
import { useRef, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { offeredWidgets } from '../layout/offered.ts'
import { HOME_SIZES, type HomeSize } from '../types.ts'
import { type Answers, type HomePlan, normalizeHomePlan, summarizeAnswers } from './homePlan.ts'
import { QUESTIONS } from './questions.ts'

const isSize = (size: string | undefined): size is HomeSize => size !== undefined && Object.hasOwn(HOME_SIZES, size)

/** `note`: a sentence to show, good or bad. */
async function refinePlan(plan: HomePlan, answers: Answers): Promise<{ plan?: HomePlan; note: string }> {
  try {
    const outcome = await api.dashboardWizard.refine({
      surfaceLabel: 'Home',
      answers: summarizeAnswers(QUESTIONS, answers),
      catalogue: offeredWidgets(plan.surface).map(({ id, name, defaultCol, sizes, blurb }) => ({
        id,
        name,
        column: defaultCol,
        sizes: [...sizes],
        blurb,
      })),
      current: plan.widgets.map(({ widget, size }) => ({ widget, size })),
    })
    if (!outcome.ok) return { note: outcome.error }
    const proposed = outcome.widgets.map(({ widget, size, reason }) => ({ widget, reason, ...(isSize(size) && { size }) }))
    return { plan: normalizeHomePlan(proposed, plan), note: outcome.note ?? 'This is what the AI would choose.' }
  } catch (error) {
    return { note: error instanceof Error ? error.message : String(error) }
  }
}

export function useSecondLook(answers: Answers) {
  const [plan, setPlan] = useState<HomePlan | null>(null)
  const [note, setNote] = useState<string | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  const turn = useRef(0)
  return {
    plan,
    note,
    isBusy,
    async ask(current: HomePlan) {
      const own = ++turn.current
      setIsBusy(true)
      const outcome = await refinePlan(current, answers)
      if (own !== turn.current) return
      setIsBusy(false)
      if (outcome.plan) setPlan(outcome.plan)
      setNote(outcome.note)
    },
    /** Other answers make another proposal. */
    forget() {
      turn.current++
      setIsBusy(false)
      setPlan(null)
      setNote(null)
    },
  }
}
