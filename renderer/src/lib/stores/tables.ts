// The user's tables and their rows as the window knows them. Every change that the window makes to one goes through here.
import { newId } from '../../../../shared/newId.ts'
import {
  type Cells,
  markOfRows,
  type Table,
  type TableChange,
  type TableDraft,
  type TableRow,
  type TableSchema,
} from '../../../../shared/records/table.ts'
import { api } from '../api/index.ts'
import { createWindowStore } from '../storeKit/createWindowStore.ts'
import { emitRowCells, emitRowCreate, emitRowDelete, emitRowOrder, emitTableAttrs, emitTableCreate } from '../storeKit/syncEmitter.ts'
import { forgetUndo, recordUndo, recordUndoWithToast, type UndoEntry } from '../undo/undo.ts'
import { applyStep, completeOrder, inverseOf, sortRows, type TableState, type TableStep, withNeededOrder } from './tableSteps.ts'
import { asWritten, besideSince } from './tableUndo.ts'
import { type Patch, UnkeptCells } from './unkeptCells.ts'

/** A change as callers write it: new rows are given by their cells alone. */
export interface TableEdit extends Pick<TableChange, 'title' | 'schema' | 'cells' | 'remove' | 'order'> {
  create?: readonly Cells[]
  /** Places the new rows before that one instead of at the end. */
  createBefore?: string
}

export interface ChangeOptions {
  /** Offers to undo it right away. A text is the icon beside that; else it is the one for things that were removed. */
  toast?: boolean | string
  /** What that offer says, where the label does not tell all. */
  said?: string | undefined
}

interface TablesState {
  /** By id; one that is missing has not been loaded. */
  tables: Readonly<Record<string, Table>>
  /** In their order. A missing list has not been loaded; one without rows is empty. */
  rows: Readonly<Record<string, readonly TableRow[]>>
  /** Null for a table that does not exist or is in the trash. */
  ensureTableLoaded(id: string): Promise<Table | null>
  ensureRowsLoaded(id: string): Promise<readonly TableRow[]>
  createTable(draft: TableDraft): Promise<Table>
  updateTable(id: string, patch: { title?: string; schema?: TableSchema }): Promise<void>
  setSchema(id: string, schema: TableSchema): Promise<void>
  addRow(tableId: string, cells?: Cells): Promise<TableRow>
  deleteRow(rowId: string): Promise<void>
  /**
   * Everything one gesture changes in a table: shown at once, written as one, and with a label one step to undo.
   * Returns the new rows.
   */
  change(tableId: string, edit: TableEdit, label?: string, options?: ChangeOptions): Promise<TableRow[]>
  /** Some table shows words that could not be stored yet. */
  hasUnkept(): boolean
}

/** How far the list of a table is in step with the core. */
interface Progress {
  /** Writes that the core has not answered: what is read meanwhile may be older than what is shown. */
  writes: number
  /** Counts the writes. */
  turn: number
  stamps: Map<string, number>
  reading: boolean
  isStale: boolean
}
const progress = new Map<string, Progress>()
function progressOf(id: string): Progress {
  const own = progress.get(id) ?? { writes: 0, turn: 0, stamps: new Map(), reading: false, isStale: false }
  progress.set(id, own)
  return own
}

const isSame = (a: TableRow, b: TableRow) => a.sortOrder === b.sortOrder && JSON.stringify(a.cells) === JSON.stringify(b.cells)

/** A list to choose from, with what is chosen already: a table in the trash is not offered, but it stays where it was chosen. */
export const withChosen = (tables: readonly Table[], chosen: Table | undefined): readonly Table[] =>
  chosen && !tables.some(({ id }) => id === chosen.id) ? [...tables, chosen] : tables

export const useTableStore = createWindowStore<TablesState>((set, get) => {
  const putTable = (table: Table) => set(({ tables }) => ({ tables: { ...tables, [table.id]: table } }))
  const putRows = (id: string, list: readonly TableRow[]) => set(({ rows }) => ({ rows: { ...rows, [id]: list } }))
  const loading = new Map<string, Promise<unknown>>()
  /** Callers that ask at the same time share one answer. */
  const once = <T>(key: string, load: () => Promise<T>): Promise<T> => {
    const running = loading.get(key) as Promise<T> | undefined
    if (running) return running
    const started = load().finally(() => loading.delete(key))
    loading.set(key, started)
    return started
  }

  const unkept = new UnkeptCells()
  const withUnkept = (row: TableRow) => unkept.withUnkept(row)

  function takeRows(id: string, list: readonly TableRow[]): readonly TableRow[] {
    const known = new Map(get().rows[id]?.map((row) => [row.id, row]))
    progressOf(id).stamps = new Map(list.map((row) => [row.id, row.updatedAt]))
    // A row that says nothing new keeps its identity, so that it is not drawn again.
    const next = list.map(withUnkept).map((row) => {
      const own = known.get(row.id)
      return own && isSame(own, row) ? own : row
    })
    putRows(id, next)
    return next
  }

  /** Brings a list up to date without reading all of it again. */
  async function catchUp(id: string): Promise<boolean> {
    const { stamps, turn } = progressOf(id)
    const last = [...stamps.values()].reduce((latest, time) => Math.max(latest, time), 0)
    const { changed, gone, mark } = await api.tables.rowsSince(id, last)
    if (progressOf(id).turn !== turn) return false
    const next = new Map(stamps)
    for (const row of changed) next.set(row.id, row.updatedAt)
    for (const rowId of gone) next.delete(rowId)
    if (markOfRows(Array.from(next.values(), (updatedAt) => ({ updatedAt }))) !== mark) {
      const list = await api.tables.listRows(id)
      if (progressOf(id).turn !== turn) return false
      takeRows(id, list)
      return true
    }
    progressOf(id).stamps = next
    const own = new Map(get().rows[id]?.map((row) => [row.id, row]))
    let isNew = false
    for (const row of changed.map(withUnkept)) {
      const before = own.get(row.id)
      if (before && isSame(before, row)) continue
      own.set(row.id, row)
      isNew = true
    }
    for (const rowId of gone) isNew = own.delete(rowId) || isNew
    if (isNew) putRows(id, sortRows(own.values()))
    return true
  }

  async function refreshTable(id: string): Promise<void> {
    const { turn } = progressOf(id)
    const table = await api.tables.get(id)
    const own = get().tables[id]
    if (!own || progressOf(id).turn !== turn) return
    if (!table) return set(({ tables: { [id]: _, ...tables } }) => ({ tables }))
    if (own.title !== table.title || JSON.stringify(own.schema) !== JSON.stringify(table.schema)) putTable(table)
  }

  /** One reading at a time, and never while a write is under way: what it brings could be older than what is shown. */
  async function refresh(id: string): Promise<void> {
    const own = progressOf(id)
    own.isStale = true
    if (own.reading || own.writes) return
    own.reading = true
    try {
      while (own.isStale && !own.writes) {
        own.isStale = false
        if (get().tables[id]) await refreshTable(id)
        if (get().rows[id] && !(await catchUp(id))) own.isStale = true
      }
    } catch (error) {
      console.error('[tables] could not be read again', error)
    } finally {
      own.reading = false
    }
  }

  async function send<T>(id: string, write: () => Promise<T>): Promise<T> {
    const own = progressOf(id)
    own.writes++
    own.turn++
    try {
      return await write()
    } finally {
      own.writes--
      if (own.isStale && !own.writes) void refresh(id)
    }
  }

  let isListening = false
  function listen() {
    if (isListening) return
    isListening = true
    const onNews = (id: string) => (get().rows[id] || get().tables[id]) && void refresh(id)
    api.tables.onRowsChanged(onNews)
    api.tables.onChanged(onNews)
  }

  /** How often it is being tried just now. */
  let storing = 0
  async function storeUnkept(id: string): Promise<void> {
    const cells = unkept.take(get().rows[id] ?? [])
    if (!cells.length) return
    storing++
    await send(id, () => api.tables.change(id, { cells })).catch(() => unkept.note(get().rows[id] ?? [], cells))
    storing--
  }
  /** What the step being undone or redone has written last. Of what is typed at a stretch only its ends are kept. */
  let replayed: { step: symbol; cells: NonNullable<TableChange['cells']> } | null = null

  const stateOf = (id: string): TableState => ({ table: get().tables[id], rows: get().rows[id] ?? [] })

  /** Shows the step, sends it, and returns the one that takes it back. `from`: the cells that it takes back; what others joined to them stays. */
  async function run(id: string, step: TableStep, from?: TableChange['cells']): Promise<TableStep> {
    const state = stateOf(id)
    const back = inverseOf(unkept.size ? { ...state, rows: state.rows.map((row) => unkept.asStored(row)) } : state, step)
    const { table, rows } = applyStep(state, { ...step, rows: step.rows.map(withUnkept) })
    const { title, schema, cells = [], create = [], remove = [], order } = step.change
    if (table && table !== state.table) putTable(table)
    if (rows !== state.rows) putRows(id, rows)
    const began = new Map((from ?? back.change.cells)?.map((patch) => [patch.id, patch.cells]))
    const written = cells.map((patch): Patch => {
      const old = began.get(patch.id)
      return old ? { ...patch, began: { ...old, ...unkept.beganOf(patch.id) } } : patch
    })
    const sent = {
      ...step.change,
      ...(cells.length > 0 && { cells: written }),
      ...(order && { order: rows.map((row) => row.id) }),
    }
    for (const patch of cells) unkept.supersede(patch)
    for (const patch of cells) emitRowCells(patch.id, patch.cells)
    if (title !== undefined || schema) emitTableAttrs(id, { ...(title !== undefined && { title }), ...(schema && { schema }) })
    try {
      await send(id, () => api.tables.change(id, sent))
      if (unkept.size) await storeUnkept(id)
    } catch (error) {
      unkept.note(get().rows[id] ?? [], written)
      // Rows that were not made must not stay in the list, where they would take words that are never saved.
      const made = new Set(step.rows.map((row) => row.id))
      if (made.size)
        putRows(
          id,
          (get().rows[id] ?? []).filter((row) => !made.has(row.id)),
        )
      throw error
    }
    if (!from) {
      const made = new Set(create.map((row) => row.id))
      for (const row of step.rows) if (made.has(row.id)) emitRowCreate(row)
      for (const rowId of remove) emitRowDelete(rowId)
    }
    sent.order?.forEach((rowId, index) => {
      emitRowOrder(rowId, index)
    })
    return back
  }

  function stepOf(id: string, edit: TableEdit): TableStep {
    const { create = [], createBefore, order, ...rest } = edit
    const rows = get().rows[id] ?? []
    const now = Date.now()
    const last = create.length ? rows.reduce((highest, row) => Math.max(highest, row.sortOrder), -1) : -1
    const made = create.map((cells, index): TableRow => {
      return { id: newId(), tableId: id, cells, sortOrder: last + 1 + index, createdAt: now, updatedAt: now }
    })
    const newIds = made.map((row) => row.id)
    const at = createBefore ? rows.findIndex((row) => row.id === createBefore) : -1
    const place = order ? completeOrder(rows, order) : at >= 0 && made.length ? rows.map((row) => row.id).toSpliced(at, 0, ...newIds) : null
    return {
      change: { ...rest, create: made.map((row) => ({ id: row.id, cells: row.cells })), ...(place && { order: place }) },
      rows: made,
    }
  }

  const tableOfRow = (rowId: string) => Object.entries(get().rows).find(([, rows]) => rows.some((row) => row.id === rowId))?.[0]

  const isLoaded = (id: string) => !!get().rows[id] && !!get().tables[id]
  const load = (id: string) => Promise.all([get().ensureRowsLoaded(id), get().ensureTableLoaded(id)])

  const change: TablesState['change'] = async (id, edit, label, { toast, said } = {}) => {
    // Otherwise the list would claim to hold nothing but the new rows. What is there changes at once: the next key may need it.
    if (!isLoaded(id)) await load(id)
    const step = stepOf(id, edit)
    const known = new Set(get().tables[id]?.schema.columns.map((column) => column.id))
    // Recorded before the core has answered: whoever undoes at once means this step, not the one before it.
    const done = run(id, step)
    let back = done
    if (label) {
      let again: Promise<TableStep> | undefined
      let written = step.change.cells ?? []
      let columns = step.change.schema
      let made = step.rows
      const added = new Set(columns?.columns.flatMap((column) => (known.has(column.id) ? [] : column.id)))
      const withOwnWords = (next: TableStep, own: TableStep) => asWritten(get().tables[id], next, own)
      const replay = (given: TableStep) => {
        const within = entry.step && replayed?.step === entry.step ? replayed.cells : undefined
        const from = within ?? written
        const next = besideSince(stateOf(id), given, { schema: columns, cells: [...written, ...(within ?? [])], rows: made, added })
        written = next.change.cells ?? []
        columns = next.change.schema
        made = next.rows
        replayed = entry.step ? { step: entry.step, cells: written } : null
        return run(id, withNeededOrder(stateOf(id), next), from)
      }
      const entry: UndoEntry = {
        label,
        ...(typeof toast === 'string' && { toastIcon: toast }),
        ...(said && { toast: said }),
        undo: async () => {
          // One that has just come back with its widget is not known yet, and what its columns were could not be brought back.
          if (!isLoaded(id)) await load(id)
          again = replay(withOwnWords(await back, await done))
          await again
        },
        redo: async () => {
          if (!isLoaded(id)) await load(id)
          if (again) back = replay(withOwnWords(await again, step))
          await back
        },
      }
      if (toast) recordUndoWithToast(entry)
      else recordUndo(entry)
      done.catch(() => forgetUndo(entry))
    }
    await done
    return [...step.rows]
  }

  return {
    tables: {},
    rows: {},
    async ensureTableLoaded(id) {
      listen()
      return (
        get().tables[id] ??
        once(`table ${id}`, async () => {
          const table = await api.tables.get(id)
          if (table) putTable(table)
          return table
        })
      )
    },
    async ensureRowsLoaded(id) {
      listen()
      return get().rows[id] ?? once(`rows ${id}`, async () => takeRows(id, await api.tables.listRows(id)))
    },
    async createTable(draft) {
      listen()
      const table = await api.tables.create(draft)
      putTable(table)
      // An id that existed gives that table, with its rows.
      if (!draft.id) putRows(table.id, [])
      emitTableCreate(table)
      return table
    },
    async updateTable(id, patch) {
      const table = await send(id, () => api.tables.update(id, patch))
      if (!table) return
      putTable(table)
      emitTableAttrs(id, patch)
    },
    async setSchema(id, schema) {
      const own = get().tables[id]
      if (own) putTable({ ...own, schema })
      const table = await send(id, () => api.tables.update(id, { schema }))
      if (table && !progressOf(id).writes) putTable(table)
      emitTableAttrs(id, { schema })
    },
    async addRow(tableId, cells = {}) {
      const [row] = await change(tableId, { create: [cells] }, 'Add row')
      return row as TableRow
    },
    async deleteRow(rowId) {
      const id = tableOfRow(rowId)
      if (id) return void (await change(id, { remove: [rowId] }, 'Delete row', { toast: true }))
      await api.tables.deleteRow(rowId)
      emitRowDelete(rowId)
    },
    change,
    hasUnkept: () => storing > 0 || unkept.size > 0,
  }
})
