// Asks to which desk something goes that was chosen outside of any.
import { createWindowStore } from '../../../lib/storeKit/createWindowStore.ts'

export type Destination = { deskId: string } | { newDeskTitle: string }
export interface DeskQuestion {
  /** What goes there: "Add image to desk". */
  noun: string
  /** Of the work widget that it becomes. */
  kind: string
  /** For a desk that is made for it. */
  suggestedTitle: string
  /** None of those that are there is wanted. */
  isNew: boolean
}
interface Asked extends DeskQuestion {
  answer(destination: Destination | null): void
}

export const useDeskQuestionStore = createWindowStore<{ question: Asked | null }>(() => ({ question: null }))

/** Null when the user has thought better of it. */
export function askForDesk(question: DeskQuestion): Promise<Destination | null> {
  const replaced = useDeskQuestionStore.getState().question
  return new Promise((done) => {
    const asked: Asked = {
      ...question,
      answer(destination) {
        if (useDeskQuestionStore.getState().question === asked) useDeskQuestionStore.setState({ question: null })
        done(destination)
      },
    }
    useDeskQuestionStore.setState({ question: asked })
    replaced?.answer(null)
  })
}
