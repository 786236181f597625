// What was written into rows and could not be stored. It stays in the list, and is sent again once another change was kept.
import type { Cells, TableChange, TableRow } from '../../../../shared/records/table.ts'

export type Patch = NonNullable<TableChange['cells']>[number]

export class UnkeptCells {
  /** By row, with what stood there before. */
  readonly #rows = new Map<string, { cells: Cells; began: Cells }>()

  get size(): number {
    return this.#rows.size
  }
  beganOf(rowId: string): Cells | undefined {
    return this.#rows.get(rowId)?.began
  }

  withUnkept(row: TableRow): TableRow {
    const own = this.#rows.get(row.id)
    return own ? { ...row, cells: { ...row.cells, ...own.cells } } : row
  }
  asStored(row: TableRow): TableRow {
    const own = this.#rows.get(row.id)
    return own ? { ...row, cells: { ...row.cells, ...own.began } } : row
  }

  /** What has become something else in the list meanwhile is sent by whoever wrote that. */
  note(rows: readonly TableRow[], patches: readonly Patch[]): void {
    const list = new Map(rows.map((row) => [row.id, row.cells]))
    for (const { id: rowId, cells: written, began = {} } of patches) {
      const own = this.#rows.get(rowId) ?? { cells: {}, began: {} }
      const lost = Object.keys(written).filter((column) => list.get(rowId)?.[column] === written[column])
      const withLost = (before: Cells, from: Cells) => ({ ...before, ...Object.fromEntries(lost.map((column) => [column, from[column]])) })
      if (lost.length) this.#rows.set(rowId, { cells: withLost(own.cells, written), began: withLost(own.began, began) })
    }
  }
  supersede({ id: rowId, cells: written }: Patch): void {
    const own = this.#rows.get(rowId)
    if (!own) return
    const rest = (cells: Cells) => Object.fromEntries(Object.entries(cells).filter(([column]) => !Object.hasOwn(written, column)))
    const cells = rest(own.cells)
    if (Object.keys(cells).length) this.#rows.set(rowId, { cells, began: rest(own.began) })
    else this.#rows.delete(rowId)
  }
  /** Those of these rows, to be sent again. */
  take(rows: readonly TableRow[]): Patch[] {
    const cells = rows.flatMap((row): Patch[] => {
      const own = this.#rows.get(row.id)
      return own ? [{ id: row.id, ...own }] : []
    })
    for (const patch of cells) this.#rows.delete(patch.id)
    return cells
  }
}
