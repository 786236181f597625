// The questions that set up the home screen, and what each answer speaks for.

export interface Question {
  id: string
  prompt: string
  options: readonly { id: string; label: string }[]
}

interface Option {
  label: string
  /** Card ids, each with why it would help. */
  speaksFor: Readonly<Record<string, string>>
}
const TABLE = [
  {
    id: 'work',
    prompt: 'What does most of your work look like?',
    options: {
      projects: { label: 'A few large projects', speaksFor: { navigator: 'Your projects, each on its desk', pulse: 'How much is open' } },
      tasks: { label: 'Many small tasks', speaksFor: { attention: 'Your tasks in one list', 'one-thing': 'Only one of them at a time' } },
      writing: {
        label: 'Writing and documents',
        speaksFor: { continue: 'Back to what you were writing', create: 'A blank page in one press' },
      },
      mixed: { label: 'A bit of everything', speaksFor: { agenda: 'What today holds', quick: 'A quick way into each kind of work' } },
    },
  },
  {
    id: 'lost',
    prompt: 'What gets lost most easily?',
    options: {
      dates: {
        label: 'Dates and deadlines',
        speaksFor: { agenda: 'Today in the order of the day', overdue: 'What has slipped past its date' },
      },
      place: { label: 'Where I left off', speaksFor: { 'where-was-i': 'The desk you worked on last', continue: 'Your latest documents' } },
      small: {
        label: 'Small things I promised',
        speaksFor: { attention: 'Everything you wrote down', 'att-ack': 'Who waits for an answer' },
      },
      started: {
        label: 'Things I started',
        speaksFor: { stalled: 'The desk that has waited longest', 'where-was-i': 'The way back into it' },
      },
    },
  },
  {
    id: 'begin',
    prompt: 'What should your day begin with?',
    options: {
      one: {
        label: 'One thing to do',
        speaksFor: { 'one-thing': 'The one task that needs you most', 'focus-timer': 'Five minutes to get going' },
      },
      overview: { label: 'An overview', speaksFor: { agenda: 'The whole day at a glance', pulse: 'Your work in four figures' } },
      desk: { label: 'The desk I need', speaksFor: { navigator: 'Every desk in one place', shortcuts: 'The places you open every day' } },
    },
  },
  {
    id: 'people',
    prompt: 'Who else is in it?',
    options: {
      alone: { label: 'Just me', speaksFor: { 'focus-timer': 'Company for the first five minutes' } },
      few: { label: 'A few people', speaksFor: { 'att-ack': 'Who waits for your answer', activity: 'What was finished lately' } },
      team: {
        label: 'A whole team',
        speaksFor: { 'att-reviews': 'What you were asked to look at', activity: 'What is new and done', standup: 'Since yesterday' },
      },
    },
  },
] as const satisfies readonly { id: string; prompt: string; options: Readonly<Record<string, Option>> }[]

export const QUESTIONS: readonly Question[] = TABLE.map(({ id, prompt, options }) => ({
  id,
  prompt,
  options: Object.entries(options).map(([option, { label }]) => ({ id: option, label })),
}))

/** What the chosen options of one question speak for. */
export function speaksFor(question: string, chosen: readonly string[]): [widget: string, reason: string][] {
  const options: Readonly<Record<string, Option>> = TABLE.find(({ id }) => id === question)?.options ?? {}
  return chosen.flatMap((id) => Object.entries(options[id]?.speaksFor ?? {}))
}
