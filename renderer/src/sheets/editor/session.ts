// One open workbook: its body with every earlier one, what is selected and typed, and the results. Every change of the body goes
// through `changeBody`, which is the one place that knows whether the sheet may be changed.
import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { mergeStep } from '../../../../shared/liveDocuments/mergeStored.ts'
import type { Sheet, SheetBody } from '../../../../shared/sheets/body.ts'
import { Calculator } from '../../../../shared/sheets/engine/calculator.ts'
import { plainNumber } from '../../../../shared/sheets/numbers.ts'
import { collapsed, type Line } from '../../../../shared/sheets/structure.ts'
import { EditHistory } from '../../editorKit/index.ts'
import type { LivePeople } from '../../lib/documents/liveEditing.ts'
import { Axis, COLUMN_WIDTH, ROW_HEIGHT } from '../grid/axis.ts'
import { type Cell, type Selection, spanOf } from '../grid/types.ts'
import { areWholeLines, growRangeToMerges, shownCell } from '../tools/cells.ts'
import { endOfRecords, filteredRows, hasFilters, hiddenRows } from '../tools/hidden.ts'
import { followCells, joinTyped } from './followCells.ts'
import { firstState, type OpenDialog, type SheetState, type Step } from './state.ts'

/** A change that takes longer is shown as far as it is computed, and goes on in slices. */
const FIRST_SLICE = 24
const SLICE = 50

/** Cells that are there and can be seen: of a merge, the one that shows. Whole rows and columns keep their ends. */
function clampCells({ anchor, active }: Pick<SheetState, 'anchor' | 'active'>, sheet: Sheet): Pick<SheetState, 'anchor' | 'active'> {
  const clamp = ({ r, c }: Cell) => ({
    r: Math.min(Math.max(r, 0), Math.max(0, sheet.rows.length - 1)),
    c: Math.min(Math.max(c, 0), Math.max(0, sheet.columns.length - 1)),
  })
  const [from, to] = [clamp(anchor), clamp(active)]
  if (areWholeLines(sheet, spanOf(from, to))) return { anchor: from, active: to }
  return { anchor: shownCell(sheet, from), active: shownCell(sheet, to) }
}

function sameFields(one: object, other: object): boolean {
  const [before, after] = [new Map(Object.entries(one)), new Map(Object.entries(other))]
  return [...new Set([...before.keys(), ...after.keys()])].every((key) => before.get(key) === after.get(key))
}
const isSameWorkbook = (one: SheetBody, other: SheetBody): boolean =>
  JSON.stringify(one.names) === JSON.stringify(other.names) &&
  one.sheets.length === other.sheets.length &&
  one.sheets.every((sheet, at) => sheet === other.sheets[at] || sameFields(sheet, other.sheets[at] ?? {}))

/** The tab stays the one that it changes. */
function carryStep(shown: Step, step: Step, now: Step): Step {
  const body = mergeStep(shown.body, step.body, now.body)
  const tab = body.sheets.findIndex(({ id }) => id === sheetOf(step.body).id)
  return { ...step, body: { ...body, activeSheet: Math.max(0, tab) } }
}

/** Keeps the last answer for as long as nothing that it was made of is another. */
function remember<T>(): (of: readonly unknown[], make: () => T) => T {
  let kept: { of: readonly unknown[]; value: T } | undefined
  return (of, make) => {
    if (!kept || of.length !== kept.of.length || of.some((one, index) => one !== kept?.of[index])) kept = { of, value: make() }
    return kept.value
  }
}

export interface SessionOptions {
  readOnly: boolean
  onChange: (body: SheetBody) => void
  /** Of the same sheet when it was open last. */
  history?: EditHistory<Step>
  /** The active cell of each tab when it was left: what is typed after coming back would otherwise write over the first one. */
  places?: Map<string, Cell>
}

export class SheetSession {
  readonly store: StoreApi<SheetState>
  readonly calculator: Calculator
  readonly readOnly: boolean
  /** The field of the active cell, which keeps the focus. */
  readonly field: { current: HTMLTextAreaElement | null } = { current: null }
  readonly scroller: { current: HTMLDivElement | null } = { current: null }
  /** The next paste leaves formulas behind. */
  pastesValues = false
  /** Of the work widgets on the sheet, as they are called on paper. */
  readonly widgetNames: Record<string, string> = {}
  headerAnchor: { kind: Line; index: number } | null = null
  /** Entries made from left to right with Tab: where they began, and where they have got to. */
  entryRun: { column: number; at: Cell } | null = null
  /** Who else has it open, when it is a shared one. */
  people: LivePeople | undefined
  readonly #onChange: (body: SheetBody) => void
  readonly #history: EditHistory<Step>
  readonly #places: Map<string, Cell>
  readonly #rows = remember<Axis>()
  readonly #columns = remember<Axis>()
  readonly #filterEnd = remember<number>()
  #slices: ReturnType<typeof setTimeout> | undefined
  #noticeTimer: ReturnType<typeof setTimeout> | undefined
  /** The notice says what the latest step did. */
  #isOfStep = false
  #isOver = false

  constructor(body: SheetBody, { readOnly, onChange, history = new EditHistory<Step>(), places = new Map() }: SessionOptions) {
    this.readOnly = readOnly
    this.#history = history
    this.#places = places
    this.#onChange = onChange
    this.calculator = new Calculator(body)
    this.store = createStore<SheetState>(() => ({ ...firstState(body), canUndo: history.canUndo, canRedo: history.canRedo }))
    this.#compute(FIRST_SLICE)
    const place = places.get(this.sheet.id)
    if (place) this.select(place)
  }

  get state(): SheetState {
    return this.store.getState()
  }
  get tab(): number {
    return this.state.body.activeSheet
  }
  get sheet(): Sheet {
    return sheetOf(this.state.body)
  }
  get selection(): Selection {
    return selectionOf(this.state)
  }

  /** Where the rows lie, with those hidden that groups and filters hide. */
  get rows(): Axis {
    const { results, resize } = this.state
    const { sheet } = this
    const filtered = hasFilters(sheet)
    const dragged = resize?.kind === 'row' ? resize : null
    return this.#rows([sheet.rows.length, sheet.rowHeights, sheet.rowGroups, dragged, sheet.filters, filtered && results], () => {
      const sizes = dragged ? { ...sheet.rowHeights, [dragged.index]: dragged.size } : sheet.rowHeights
      return new Axis(sheet.rows.length, ROW_HEIGHT, sizes, hiddenRows(sheet, this.cellText, this.#endOfFilter))
    })
  }
  get columns(): Axis {
    const { resize } = this.state
    const { sheet } = this
    const dragged = resize?.kind === 'col' ? resize : null
    return this.#columns([sheet.columns.length, sheet.colWidths, sheet.colGroups, dragged], () => {
      const sizes = dragged ? { ...sheet.colWidths, [dragged.index]: dragged.size } : sheet.colWidths
      return new Axis(sheet.columns.length, COLUMN_WIDTH, sizes, collapsed(sheet.colGroups))
    })
  }

  /** The rows that a filter hides. Whoever changes the rows around them does not mean them. */
  get filteredRows(): ReadonlySet<number> {
    return filteredRows(this.sheet, this.cellText, this.#endOfFilter)
  }
  /** A row that was begun below the list since the filter was set stays in sight, or nobody could go on with it. */
  get #endOfFilter(): number {
    const { sheet } = this
    return this.#filterEnd([sheet.id, sheet.filters], () => endOfRecords(sheet))
  }

  /** What the cell shows before its number format, as formulas see it. */
  readonly cellText = (r: number, c: number): string => this.calculator.peekText(this.tab, r, c)

  /** What a cell holds once formulas are gone: its text, or the result with all digits. */
  readonly valueText = (r: number, c: number): string => {
    const text = this.sheet.rows[r]?.[c] ?? ''
    if (text !== '' && !text.trimStart().startsWith('=')) return text
    const shown = this.calculator.text(this.tab, r, c)
    const number = shown === '' ? undefined : this.calculator.peekNumber(this.tab, r, c)
    return number === undefined ? shown : plainNumber(number)
  }

  #compute(milliseconds: number): void {
    clearTimeout(this.#slices)
    const done = this.calculator.compute(milliseconds)
    // Arrays that fill the cells around them are laid out when somebody asks.
    if (done) this.calculator.workbook.sheets.forEach((_, tab) => void this.calculator.text(tab, 0, 0))
    else
      this.#slices = setTimeout(() => {
        this.#compute(SLICE)
        this.store.setState(({ results }) => ({ results: results + 1 }))
      }, 0)
  }

  #keepPlace(): void {
    const { edit, active } = this.state
    // A tab that a formula merely points at keeps its own.
    if (edit?.home === undefined) this.#places.set(this.sheet.id, active)
  }

  #take(body: SheetBody, part: Partial<SheetState>): void {
    this.#keepPlace()
    this.calculator.update(body)
    this.#compute(FIRST_SLICE)
    const sheet = sheetOf(body)
    this.store.setState((before) => ({
      ...part,
      body,
      results: before.results + 1,
      ...clampCells({ ...before, ...part }, sheet),
      canUndo: this.#history.canUndo,
      canRedo: this.#history.canRedo,
    }))
  }

  /**
   * Puts another body in place of the current one, as one step that can be undone. Changes with the same `run` belong to one
   * step until `endRun`, or a second without any.
   */
  changeBody(next: SheetBody, { run, ...part }: Partial<SheetState> & { run?: string } = {}): boolean {
    // An answer that comes after the editor was left would write over what another one has saved since.
    if (this.readOnly || this.#isOver || next === this.state.body) return false
    this.#history.record(this.#step, run)
    this.#take(next, part)
    this.#onChange(next)
    return true
  }

  /** What others have written meanwhile; no step of one's own. The selection and what is being typed stay with their cells. */
  takeIn(next: SheetBody, held?: SheetBody): void {
    const { body, anchor, active, edit, editText } = this.state
    // One's own change comes back from the shared body, which then also knows a step more.
    if (isSameWorkbook(body, next)) {
      this.store.setState({ canUndo: this.#history.canUndo, canRedo: this.#history.canRedo })
      return
    }
    const { id } = sheetOf(body)
    const before = held?.sheets.find((sheet) => sheet.id === id) ?? sheetOf(body)
    const own = next.sheets.findIndex((sheet) => sheet.id === id)
    const tab = Math.max(0, own)
    const after = next.sheets[tab] ?? EMPTY
    const follow = followCells(before, after, held !== undefined)
    const shown = { ...next, activeSheet: tab }
    const part = { anchor: follow(anchor) ?? anchor, active: follow(active) ?? active }
    if (!edit) {
      this.#take(shown, part)
      return
    }
    const home = edit.home === undefined ? undefined : next.sheets.findIndex(({ id }) => id === body.sheets[edit.home ?? 0]?.id)
    const place = home === undefined ? follow(edit) : edit
    if (place && home !== -1 && own >= 0) {
      const [old, now] = [before.rows[edit.r]?.[edit.c] ?? '', after.rows[place.r]?.[place.c] ?? '']
      const isJoined = held && home === undefined && now !== old && now !== editText
      const typed = isJoined ? { editText: joinTyped(old, editText, now) } : {}
      this.#take(shown, { ...part, ...typed, edit: { ...edit, ...place, ...(home !== undefined && { home }) } })
      return
    }
    this.#take(shown, { ...part, edit: null, point: null })
    this.tell(`Somebody removed the cell you were typing in. You had written: ${editText}`, 60_000)
  }

  /** The same for a stored workbook. Undo takes back only what was done here. `held`: as it was stored here, with what is being typed. */
  takeStored(next: SheetBody, held = this.state.body): void {
    this.#history.takeIn(this.#step, { ...this.#step, body: next }, carryStep)
    this.takeIn(next, held)
  }

  change(change: (sheet: Sheet) => Sheet, options?: Partial<SheetState> & { run?: string }): boolean {
    const { body } = this.state
    const before = sheetOf(body)
    const after = change(before)
    return after !== before && this.changeBody({ ...body, sheets: body.sheets.with(this.tab, after) }, options)
  }

  endRun(): void {
    this.#history.endRun()
  }

  /** Another tab; not a step of its own, but it is where the workbook opens next time. */
  switchTab(index: number): void {
    const { body } = this.state
    if (index === body.activeSheet || !body.sheets[index]) return
    const next = { ...body, activeSheet: index }
    const place = this.#places.get(sheetOf(next).id) ?? { r: 0, c: 0 }
    this.#take(next, { anchor: place, active: place, edit: null, point: null, reveal: place, headerDrag: null, fillPreview: null })
    if (!this.readOnly) this.#onChange(next)
  }

  /** Another tab while a formula is being typed, to point at its cells; and back to the formula's own. */
  lookAt(index: number): void {
    const { body, edit } = this.state
    if (!edit || index === body.activeSheet || !body.sheets[index]) return
    const home = edit.home ?? this.tab
    const { home: _, ...own } = edit
    const corner = index === home ? { r: edit.r, c: edit.c } : { r: 0, c: 0 }
    const next = index === home ? own : { ...own, home }
    this.#take({ ...body, activeSheet: index }, { anchor: corner, active: corner, reveal: corner, edit: next, point: null })
  }

  /** What the next editor of this sheet goes on with. */
  get memory(): { body: SheetBody; history: EditHistory<Step> } {
    return { body: this.state.body, history: this.#history }
  }

  get #step(): Step {
    const { body, anchor, active } = this.state
    return { body, anchor, active }
  }
  #travel(step: Step | undefined): void {
    if (!step) return
    if (this.#isOfStep) this.tell(null)
    this.#take(step.body, { anchor: step.anchor, active: step.active, reveal: placeOf(step), edit: null, point: null })
    this.#onChange(step.body)
  }
  readonly undo = (): void => {
    if (!this.readOnly) this.#travel(this.#history.undo(this.#step))
  }
  readonly redo = (): void => {
    if (!this.readOnly) this.#travel(this.#history.redo(this.#step))
  }

  select(anchor: Cell, active: Cell = anchor, reveal = true): void {
    const marked = clampCells({ anchor, active }, this.sheet)
    const run = this.entryRun?.at
    // Whoever comes back to the cell later begins there.
    if (run && (run.r !== marked.active.r || run.c !== marked.active.c)) this.entryRun = null
    this.store.setState({ ...marked, ...(reveal && { reveal: marked.active }) })
  }

  focus(): void {
    this.field.current?.focus({ preventScroll: true })
  }

  /** One line above the tabs; it goes by itself. */
  tell(notice: string | null, milliseconds = 8000): void {
    clearTimeout(this.#noticeTimer)
    this.#isOfStep = false
    this.store.setState({ notice })
    if (notice) this.#noticeTimer = setTimeout(() => this.store.setState({ notice: null }), milliseconds)
  }

  /** Goes with the step when that is undone: one more Undo would take back what was done before. */
  tellOfStep(notice: string): void {
    this.tell(notice)
    this.#isOfStep = true
  }

  openFind(replace: boolean): void {
    this.store.setState({ find: { replace } })
  }

  openDialog(id: string, props?: OpenDialog['props']): void {
    this.store.setState({ dialog: props ? { id, props } : { id } })
  }
  closeDialog(): void {
    this.store.setState({ dialog: null })
  }
  togglePanel(id: string): void {
    this.store.setState(({ panels }) => ({ panels: panels.includes(id) ? panels.filter((one) => one !== id) : [...panels, id] }))
  }

  /** Dates that mean today are computed again. */
  refresh(): void {
    this.calculator.refresh()
    this.#compute(FIRST_SLICE)
    this.store.setState(({ results }) => ({ results: results + 1 }))
  }

  /** The editor goes away; what is typed has been written by then. */
  end(): void {
    this.#keepPlace()
    this.#isOver = true
    clearTimeout(this.#slices)
    clearTimeout(this.#noticeTimer)
  }
}

/** Of a whole row or column only the line itself is brought into view, not its far end. */
function placeOf({ body, anchor, active }: Step): Partial<Cell> {
  const { rows, columns } = sheetOf(body)
  const isWhole = (from: number, to: number, count: number) => count > 1 && Math.abs(from - to) === count - 1
  return {
    ...(!isWhole(anchor.r, active.r, rows.length) && { r: active.r }),
    ...(!isWhole(anchor.c, active.c, columns.length) && { c: active.c }),
  }
}

const EMPTY: Sheet = { id: '', name: '', columns: [''], rows: [['']] }
export const sheetOf = (body: SheetBody): Sheet => body.sheets[body.activeSheet] ?? body.sheets[0] ?? EMPTY

const selections = new WeakMap<Cell, { anchor: Cell; merges: Sheet['merges']; size: string; range: Selection }>()
/** From the fixed corner to the moving one, grown to the merges it touches. The same question has the same answer. */
export function selectionOf({ anchor, active, body }: Pick<SheetState, 'anchor' | 'active' | 'body'>): Selection {
  const sheet = sheetOf(body)
  const known = selections.get(active)
  const size = `${sheet.rows.length} ${sheet.columns.length}`
  if (known?.anchor === anchor && known.merges === sheet.merges && known.size === size) return known.range
  const range = growRangeToMerges(sheet, spanOf(anchor, active))
  selections.set(active, { anchor, merges: sheet.merges, size, range })
  return range
}

const Session = createContext<SheetSession | null>(null)
export const SheetSessionProvider = Session.Provider

export function useSheetSession(): SheetSession {
  const session = useContext(Session)
  if (!session) throw new Error('This stands outside a sheet editor.')
  return session
}
export const useSheet = <T>(selector: (state: SheetState) => T): T => useStore(useSheetSession().store, selector)
