// What the core asks the user through this window: menus, message boxes and files. One thing of a kind at a time.
import type { MenuEntry, Submenu } from '../../../../shared/menus.ts'
import { openLink } from '../link/pageLink.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface Question {
  title: string
  text: string
  detail?: string
  mustRead?: string
  warning?: boolean
  buttons: readonly string[]
  normal: number
  cancel: number
  /** The guest whose site wants to know. */
  asker?: number
}
export interface Picking {
  what: 'file' | 'files' | 'folder' | 'save'
  title: string
  message?: string
  filters?: readonly { name: string; extensions: readonly string[] }[]
  folder: string
  name: string
}
interface Asked<T> {
  wanted: T
  answer: (value: unknown) => void
}
interface AskedStore {
  menu: Asked<{ entries: readonly MenuEntry[]; at: { x: number; y: number } }> | null
  question: Asked<Question> | null
  picking: Asked<Picking> | null
  menuBar: readonly Submenu[]
}

export const useAsked = createWindowStore<AskedStore>(() => ({ menu: null, question: null, picking: null, menuBar: [] }))

/** The core's calls for the file dialog. */
export const files = async (call: 'list' | 'places' | 'new-folder', ...args: unknown[]) => (await openLink()).call(`~files.${call}`, args)
export const chooseFromBar = async (id: string) => (await openLink()).post('~menu-bar', id)

/** A second menu puts the first away, which then counts as dismissed. */
const show = (place: 'menu' | 'question' | 'picking') => (wanted: unknown) =>
  new Promise<unknown>((done) => {
    useAsked.getState()[place]?.answer(null)
    const answer = (value: unknown) => {
      if (useAsked.getState()[place]?.answer === answer) useAsked.setState({ [place]: null })
      done(value)
    }
    useAsked.setState({ [place]: { wanted, answer } })
  })

/** Questions wait for each other: none may count as answered that nobody has seen. */
function inTurn(ask: (wanted: unknown) => Promise<unknown>) {
  let before: Promise<unknown> = Promise.resolve()
  return (wanted: unknown) => {
    before = before.then(() => ask(wanted))
    return before
  }
}

export function listenForQuestions() {
  const ask = inTurn(show('question'))
  void openLink().then((link) => {
    link.onAsked('~menu', show('menu'))
    link.onAsked('~question', async (wanted) => {
      const { asker } = wanted as Question
      const isFree = asker === undefined || (await (await import('../guests/panes.ts')).maySiteAsk(asker))
      return isFree ? ask(wanted) : null
    })
    link.onAsked('~pick-files', show('picking'))
    link.on('~menu-bar', (menus) => useAsked.setState({ menuBar: menus as readonly Submenu[] }))
  })
}
