// Opens the field that finds and runs everything, and tells it what the open editor can do.
import type { EntityRef } from '../catalogue/entityVisual.ts'
import type { Tone } from '../kit/tones.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'

export interface PaletteRow {
  /** Unique among all rows. One like "app:mail" or "widget:timer" brings the picture of that entry with it. */
  id: string
  label: string
  hint: string
  icon: string
  /** Of its icon, as everywhere else. */
  tone?: Tone
  shortcut?: string
  entity?: EntityRef
  /** Closes the palette itself, with `closeCommandPalette`, unless it should stay open. For the commands of an editor that is done. */
  run: () => unknown
}

/** Each opening begins anew. */
export const useCommandPalette = createWindowStore<{ open: boolean; opening: number; text: string }>(() => ({
  open: false,
  opening: 0,
  text: '',
}))
/** Opens it with these words typed. */
export function searchEverything(text: string) {
  entered = null
  useCommandPalette.setState(({ opening }) => ({ open: true, opening: opening + 1, text }))
  holdKeys()
}
function holdKeys() {
  addEventListener('keydown', typeAhead, true)
  clearTimeout(longest)
  longest = setTimeout(endTypingAhead, 10_000)
}
export const openCommandPalette = () => searchEverything('')
export function closeCommandPalette() {
  endTypingAhead()
  entered = null
  useCommandPalette.setState({ open: false })
}

let longest: ReturnType<typeof setTimeout> | undefined
/** "Enter" came before the field was there, and after it these keys: they are meant for what the command opens. */
let entered: KeyboardEvent[] | null = null
/** "Enter" came before what was typed has been found: more may come for what that opens. */
export function enterAhead() {
  entered = []
  holdKeys()
}
/** What was typed ahead is to be run: more may come for what it opens until then. */
export const isEntered = () => entered !== null
/** Gives what is to be done after it. */
export function takeEntered(): () => void {
  const keys = entered ?? []
  endTypingAhead()
  entered = null
  return () => {
    for (const event of keys) (document.activeElement ?? document.body).dispatchEvent(new KeyboardEvent('keydown', event))
  }
}
/** Its field has the keyboard. */
export function endTypingAhead() {
  clearTimeout(longest)
  removeEventListener('keydown', typeAhead, true)
}

/** Until its field is there, what is typed is meant for it and not for the desk, where each letter adds something. */
function typeAhead(event: KeyboardEvent) {
  const { key, ctrlKey, metaKey, altKey } = event
  if (ctrlKey || metaKey || altKey) return
  const { text } = useCommandPalette.getState()
  if (key === 'Escape') closeCommandPalette()
  else if (entered) entered.push(event)
  else if ([...key].length === 1) useCommandPalette.setState({ text: text + key })
  else if (key === 'Backspace') useCommandPalette.setState({ text: text.slice(0, -1) })
  else if (key === 'Enter') entered = []
  else return
  event.preventDefault()
  event.stopImmediatePropagation()
}

interface EditorCommands {
  /** What the active editor is, as a short noun: "Desk", "Document". Empty without one. */
  scope: string
  commands: readonly PaletteRow[]
}
export const useEditorCommandStore = createWindowStore<EditorCommands>(() => ({ scope: '', commands: [] }))

/**
 * For an editor while it is the active one. Gives the way to end it. One that shows its document on a desk, among other things, names
 * it: its commands are offered while the user works in it, and no longer once they turn to something else.
 */
export function offerEditorCommands(scope: string, commands: readonly PaletteRow[], documentOnDesk?: string): () => void {
  if (documentOnDesk === undefined) return offer(scope, commands)
  let end: (() => void) | null = null
  const follow = (target: EventTarget | null) => {
    if (!(target instanceof Element)) return
    if (target.closest('[data-hosted-document]')?.getAttribute('data-hosted-document') === documentOnDesk) end ??= offer(scope, commands)
    // A dialog, such as the palette itself, still belongs to what was done before.
    else if (!target.closest('[role=dialog]')) {
      end?.()
      end = null
    }
  }
  const onTurn = (event: Event) => follow(event.target)
  follow(document.activeElement)
  addEventListener('focusin', onTurn)
  addEventListener('pointerdown', onTurn, true)
  return () => {
    end?.()
    removeEventListener('focusin', onTurn)
    removeEventListener('pointerdown', onTurn, true)
  }
}

function offer(scope: string, given: readonly PaletteRow[]): () => void {
  // What a command does or opens is not to lie under the palette.
  const commands = given.map((row) => ({
    ...row,
    run: () => {
      closeCommandPalette()
      return row.run()
    },
  }))
  useEditorCommandStore.setState({ scope, commands })
  return () => {
    if (useEditorCommandStore.getState().commands === commands) useEditorCommandStore.setState({ scope: '', commands: [] })
  }
}

interface Companions {
  /** Each is offered only while there is a way to open it. */
  openBodyDouble: (() => unknown) | null
  openSmartStack: (() => unknown) | null
  canSmartStack: boolean
}
export const usePaletteCompanions = createWindowStore<Companions>(() => ({
  openBodyDouble: null,
  openSmartStack: null,
  canSmartStack: false,
}))
