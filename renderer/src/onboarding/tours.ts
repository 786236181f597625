// The tours: what each shows, in few words.
import { useViewStore } from '../lib/view/viewStore.ts'

export interface OnboardingStep {
  title: string
  body: string
  icon: string
  /** The `data-testid` of what is meant. */
  spotlight?: string
  /** Runs when the step is entered. */
  go?: () => unknown
  /** In place of "Next" or "Done". */
  cta?: string
}
export interface OnboardingModule {
  /** That of an app or tool where it has one, so that its picture is found. */
  id: string
  title: string
  subtitle?: string
  icon: string
  estSeconds: number
  /** A higher one offers the tour again. */
  version: number
  kind: 'steps'
  steps: readonly OnboardingStep[]
}

const goHome = () => useViewStore.getState().goHome()
const goTo = (kind: 'documents' | 'attention') => () => useViewStore.getState().go({ kind })

export const FIRST_TOUR = 'first-desk'
export const TOURS: readonly OnboardingModule[] = [
  {
    id: FIRST_TOUR,
    title: 'Your first desk',
    subtitle: 'One desk for one piece of work',
    icon: 'desk',
    estSeconds: 30,
    version: 1,
    kind: 'steps',
    steps: [
      {
        title: 'Everything begins on a desk',
        body: 'A desk holds all that one piece of work needs. Open it, and you are back where you were.',
        icon: 'desk',
        spotlight: 'home-first-step',
        go: goHome,
      },
      {
        title: 'Say it, and it is there',
        body: 'Type what you are after. It finds things, answers from your own material, or makes something new.',
        icon: 'search',
        spotlight: 'home-start',
      },
      {
        title: 'Nothing gets lost',
        body: 'Every word is saved as you write it, and every step can be undone.',
        icon: 'undo',
        cta: 'Begin',
      },
    ],
  },
  {
    id: 'attention',
    title: 'Capture and focus',
    subtitle: 'Out of your head, into a list that waits',
    icon: 'notifications',
    estSeconds: 30,
    version: 1,
    kind: 'steps',
    steps: [
      {
        title: 'Write it down and go on',
        body: 'A thought that comes at the wrong time goes into Focus. It waits there until you have room.',
        icon: 'edit_note',
        go: goTo('attention'),
      },
      {
        title: 'One thing at a time',
        body: 'A focus session keeps you at one desk for a few minutes. Its clock waits while you are elsewhere.',
        icon: 'bolt',
      },
    ],
  },
  {
    id: 'widgets',
    title: 'Widgets and tables',
    subtitle: 'What can lie on a desk',
    icon: 'widgets',
    estSeconds: 40,
    version: 1,
    kind: 'steps',
    steps: [
      {
        title: 'Put something on the desk',
        body: 'Notes, tasks, tables, web pages, files. The plus adds one; a double click on the desk does too.',
        icon: 'add',
        spotlight: 'desk-add',
      },
      {
        title: 'The same desk, seen otherwise',
        body: 'As a canvas, in tiles, in columns or one thing at a time. Your things stay where you put them.',
        icon: 'dashboard',
        spotlight: 'desk-view-selector',
      },
      {
        title: 'A table knows its columns',
        body: 'Days, choices, amounts. Show the same rows as a board or a calendar.',
        icon: 'table_chart',
      },
    ],
  },
  {
    id: 'documents',
    title: 'Documents',
    subtitle: 'Write, count, present and draw',
    icon: 'description',
    estSeconds: 30,
    version: 1,
    kind: 'steps',
    steps: [
      {
        title: 'Six kinds of documents',
        body: 'Texts, sheets, slides, diagrams, designs and drawings, each with an editor of its own.',
        icon: 'description',
        spotlight: 'documents-view',
        go: goTo('documents'),
      },
      {
        title: 'They live on desks, too',
        body: 'Drag one onto a desk. It is the same document in both places.',
        icon: 'desk',
      },
    ],
  },
  {
    id: 'assistant',
    title: 'The assistant',
    subtitle: 'Answers from your own material',
    icon: 'auto_awesome',
    estSeconds: 30,
    version: 1,
    kind: 'steps',
    steps: [
      {
        title: 'Ask about your work',
        body: 'It reads your desks and documents, and says where an answer comes from.',
        icon: 'auto_awesome',
        spotlight: 'assistant-launcher',
      },
      {
        title: 'You decide',
        body: 'What it wants to change, it proposes first. Nothing happens before you say yes.',
        icon: 'check_circle',
        cta: 'Got it',
      },
    ],
  },
  {
    id: 'sharing',
    title: 'Sharing',
    subtitle: 'Show a desk, or work on it together',
    icon: 'ios_share',
    estSeconds: 30,
    version: 1,
    kind: 'steps',
    steps: [
      {
        title: 'Share a desk',
        body: 'Press its name and choose “Share…”. Add people, or make a link that opens in any browser.',
        icon: 'ios_share',
        spotlight: 'desk-context-trigger',
      },
      {
        title: 'What is private stays here',
        body: 'Mails, chats and agents never go along. A link can be taken back at any time.',
        icon: 'lock',
      },
    ],
  },
]
export const findTour = (id: string | null): OnboardingModule | undefined => TOURS.find((tour) => tour.id === id)

export const lengthOf = ({ estSeconds }: OnboardingModule): string =>
  estSeconds < 60 ? `${estSeconds}-second` : `${Math.round(estSeconds / 60)}-minute`
