// The window's one dialog for questions. Callers await the answer.
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface PromptChoice {
  value: string
  label: string
  hint?: string
  disabled?: boolean
  danger?: boolean
}

export interface PromptRequest {
  title: string
  /** A second line under the title. */
  label?: string
  /** The text the input starts with. */
  initial?: string
  /** What was typed before and could not be used: it is kept like all that is only begun. */
  begun?: string
  placeholder?: string
  multiline?: boolean
  /** The starting text is selected unless this is false. */
  selectAll?: boolean
  /** A name is given as in a field: a press beside the dialog takes what was typed, and only Escape and Cancel take it back. */
  isName?: boolean
  /** No input. */
  confirmOnly?: boolean
  /** No input and no Cancel. */
  alertOnly?: boolean
  choices?: readonly PromptChoice[]
  /** Enter cancels. */
  cancelIsDefault?: boolean
  confirmLabel?: string
  /** "Cancel" unless a word says better what happens. */
  cancelLabel?: string
  danger?: boolean
  /** What is typed may be a password or a code, and is not kept for the next start. */
  isSecret?: boolean
}

interface PromptStore {
  req: PromptRequest | null
  settle(value: string | null): void
}

let answer: ((value: string | null) => void) | null = null

export const usePromptStore = createWindowStore<PromptStore>((set) => ({
  req: null,
  settle(value) {
    const waiting = answer
    answer = null
    set({ req: null })
    waiting?.(value)
  },
}))

function ask(req: PromptRequest): Promise<string | null> {
  return new Promise((done) => {
    // A question that another one replaces counts as cancelled: its caller must not wait for ever.
    const replaced = answer
    answer = done
    usePromptStore.setState({ req })
    replaced?.(null)
  })
}

/** The typed text, or with choices the chosen value; null when cancelled. */
export const askForText = (request: PromptRequest) => ask(request)

export const NEW_COMMENT: PromptRequest = { title: 'New comment', multiline: true, selectAll: false, confirmLabel: 'Comment' }
/** Asks again until the words could be used, or are given up. */
export async function askUntilUsed(request: PromptRequest, use: (text: string) => Promise<unknown>): Promise<void> {
  let begun = ''
  do begun = (await ask({ ...request, begun }))?.trim() ?? ''
  while (begun && !(await use(begun)))
}

/** The new name; null when it is to stay. */
export const askForName = (title: string, initial: string, confirmLabel = 'Rename') => ask({ title, initial, confirmLabel, isName: true })

export interface ConfirmRequest {
  title: string
  body?: string
  confirmLabel?: string
  cancelLabel?: string
  danger?: boolean
  cancelIsDefault?: boolean
}
export async function askToConfirm({ body, ...request }: ConfirmRequest): Promise<boolean> {
  return (await ask({ ...request, label: body, confirmOnly: true })) !== null
}

/** Tells something that the user has to take note of; settles when the dialog is closed. */
export async function tell({ title, body, confirmLabel }: Pick<ConfirmRequest, 'title' | 'body' | 'confirmLabel'>): Promise<void> {
  await ask({ title, label: body, confirmLabel, alertOnly: true })
}

let lastOfStrangers: Promise<unknown> = Promise.resolve()
/** For what sites and small tools ask: it waits for its turn, and never takes the place of a question that the user is answering. */
export function inTurn<T>(question: () => Promise<T>): Promise<T> {
  const answered = lastOfStrangers.then(async () => {
    while (usePromptStore.getState().req)
      await new Promise<void>((free) => {
        const stop = usePromptStore.subscribe(({ req }) => {
          if (req) return
          stop()
          free()
        })
      })
    return question()
  })
  lastOfStrangers = answered.catch(() => {})
  return answered
}

export interface ChooseRequest<T extends string = string> {
  title: string
  label?: string
  body?: string
  choices: readonly (PromptChoice & { value: T })[]
}
export const askToChoose = <T extends string>({ title, label, body, choices }: ChooseRequest<T>) =>
  ask({ title, label: label ?? body, choices }) as Promise<T | null>
