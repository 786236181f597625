// The boards of the window: each widget has buttons of its own or shows those that all boards share. Every change goes through here.

import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { dropLostPages, EMPTY_DECK, parseDeckConfig, type TapBoardConfig, writeDeckConfig } from '../../../../shared/tapBoard/deck.ts'
import { sanitizeDeckConfig } from '../../../../shared/tapBoard/importDeck.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { askToConfirm, tell } from '../../lib/prompt/prompts.ts'
import { showCopyManually } from '../../lib/services/copyManually.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { recordUndo } from '../../lib/undo/undo.ts'
import { mergeElements } from '../kit/mergeEdits.ts'

type Of = Pick<Widget, 'id' | 'content'>
export interface BoardContent {
  taskDeck: TapBoardConfig
  /** "universal": the buttons that follow the user from desk to desk. */
  scope: 'desk' | 'universal'
}

export function parseBoardContent(text: string): BoardContent {
  const stored = parseJson(text)
  const content = isObject(stored) ? stored : {}
  return {
    ...content,
    taskDeck: parseDeckConfig(content.taskDeck) ?? EMPTY_DECK,
    scope: content.scope === 'universal' ? 'universal' : 'desk',
  }
}

interface Boards {
  /** Shared by all boards; null until it has been read. */
  universal: TapBoardConfig | null
  universalError: string
  /** Boards whose buttons are being set up, and the help about the keyboard that lies over one. */
  editing: Readonly<Record<string, boolean | undefined>>
  helpFor: string | null
}
export const useBoards = createWindowStore<Boards>(() => ({ universal: null, universalError: '', editing: {}, helpFor: null }))

export const setEditing = (id: string, on: boolean) => useBoards.setState(({ editing }) => ({ editing: { ...editing, [id]: on } }))
export const showKeyboardHelp = (helpFor: string | null) => useBoards.setState({ helpFor })
/** Other systems have no such permission to give. */
export function askPermission(id: string): void {
  if (api.platform === 'darwin') showKeyboardHelp(id)
  else
    void tell({
      title: 'Nothing to permit here',
      body: 'Buttons that press keys, type text, or control music and volume work on macOS only so far. Programs, web pages and commands work here.',
    })
}

let loading: Promise<void> | undefined
export function loadUniversal(): Promise<void> {
  loading ??= api.tapboard
    .loadUniversal()
    .then((text) => {
      const deck = text === null ? EMPTY_DECK : parseDeckConfig(text)
      // An empty board would be saved over what is there.
      if (deck) useBoards.setState({ universal: deck, universalError: '' })
      else useBoards.setState({ universalError: 'The buttons that all boards share could not be read.' })
    })
    .catch(() => {
      loading = undefined
      useBoards.setState({ universalError: 'The buttons that all boards share could not be read.' })
    })
  return loading
}

const contentOf = ({ id, content }: Of) => parseBoardContent(widgetById(id)?.content ?? content)
export function deckOf(widget: Of): TapBoardConfig | null {
  const { scope, taskDeck } = contentOf(widget)
  return scope === 'universal' ? useBoards.getState().universal : taskDeck
}

async function putDeck(widget: Of, scope: BoardContent['scope'], deck: TapBoardConfig): Promise<void> {
  if (scope === 'universal') {
    const before = useBoards.getState().universal
    useBoards.setState({ universal: deck })
    try {
      await api.tapboard.saveUniversal(writeDeckConfig(deck))
    } catch (fault) {
      if (useBoards.getState().universal === deck) useBoards.setState({ universal: before })
      throw fault
    }
    return
  }
  const content = JSON.stringify({ ...contentOf(widget), taskDeck: deck })
  await useWidgetStore.getState().update(widget.id, { content }, { record: false })
}

const tellFailed = () => showNotice({ text: 'That change of the TapBoard could not be saved. Try it again.', icon: 'warning' }, 8000)

/** One step to undo. */
export async function changeDeck(widget: Of, label: string, change: (deck: TapBoardConfig) => TapBoardConfig): Promise<void> {
  const { scope } = contentOf(widget)
  const before = deckOf(widget)
  if (!before) return
  const after = dropLostPages(change(before))
  if (after === before) return
  try {
    await putDeck(widget, scope, after)
  } catch {
    return void tellFailed()
  }
  // Another computer may have set up buttons since.
  const turn = (from: TapBoardConfig, to: TapBoardConfig) => () => {
    const now = (scope === 'universal' ? useBoards.getState().universal : contentOf(widget).taskDeck) ?? from
    const merged = parseDeckConfig(mergeElements(writeDeckConfig(from), writeDeckConfig(to), writeDeckConfig(now)))
    return putDeck(widget, scope, merged ?? to)
  }
  recordUndo({ label, undo: turn(after, before), redo: turn(before, after) })
}

export async function toggleScope(widget: Of): Promise<void> {
  const now = contentOf(widget)
  const scope = now.scope === 'universal' ? 'desk' : 'universal'
  const put = (to: BoardContent['scope']) =>
    useWidgetStore.getState().update(widget.id, { content: JSON.stringify({ ...contentOf(widget), scope: to }) }, { record: false })
  try {
    await put(scope)
  } catch {
    return void tellFailed()
  }
  recordUndo({ label: 'Change the buttons of a TapBoard', undo: () => put(now.scope), redo: () => put(scope) })
}

export async function copyDeckJson(widget: Of): Promise<void> {
  const deck = deckOf(widget)
  if (!deck) return
  const text = JSON.stringify(deck, null, 2)
  await navigator.clipboard.writeText(text).then(
    () => showNotice({ text: 'Deck copied', icon: 'content_copy' }),
    () => showCopyManually('Deck', text),
  )
}

export function exportDeck(widget: Of): void {
  const deck = deckOf(widget)
  if (!deck) return
  const address = URL.createObjectURL(new Blob([JSON.stringify(deck, null, 2)], { type: 'application/json' }))
  Object.assign(document.createElement('a'), { href: address, download: 'tapboard.json' }).click()
  setTimeout(() => URL.revokeObjectURL(address), 2000)
}

const chooseFile = (): Promise<File | undefined> =>
  new Promise((done) => {
    const chooser = Object.assign(document.createElement('input'), { type: 'file', accept: '.json,application/json' })
    chooser.onchange = () => done(chooser.files?.[0])
    chooser.oncancel = () => done(undefined)
    chooser.click()
  })

const MOST_DECK_BYTES = 16 * 2 ** 20

/** A file may come from anybody: its commands stay behind. */
export async function importDeck(widget: Of): Promise<void> {
  const file = await chooseFile()
  if (!file) return
  const deck = file.size <= MOST_DECK_BYTES && parseDeckConfig(await file.text().catch(() => ''))
  if (!deck) return tell({ title: 'That file holds no TapBoard', body: 'Choose a file that “Export deck to file…” has made.' })
  const { config, strippedCount } = sanitizeDeckConfig(deck)
  const isFilled = Object.values(deckOf(widget)?.pages ?? {}).some(({ buttons }) => Object.keys(buttons).length > 0)
  const question = { title: 'Replace the buttons of this board?', body: 'You can undo this.', confirmLabel: 'Replace buttons' }
  if (isFilled && !(await askToConfirm(question))) return
  await changeDeck(widget, 'Import a TapBoard', () => config)
  if (strippedCount)
    await tell({
      title: 'Some buttons were made safe',
      body: `${strippedCount === 1 ? 'One button' : `${strippedCount} buttons`} would have run commands or opened files on this computer. They are still there, without that part.`,
    })
}

export async function resetDeck(widget: Of): Promise<void> {
  const isShared = contentOf(widget).scope === 'universal'
  const isSure = await askToConfirm({
    title: 'Remove all buttons?',
    body: isShared ? 'They are removed from every board that shares them. You can undo this.' : 'You can undo this.',
    confirmLabel: 'Remove buttons',
    danger: true,
  })
  if (isSure) await changeDeck(widget, 'Remove all TapBoard buttons', () => EMPTY_DECK)
}
