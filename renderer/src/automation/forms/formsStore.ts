// The forms, and the columns of their tables, which are their fields.
import { answersTitle, type Form } from '../../../../shared/automation/forms.ts'
import type { TableColumn } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { recordStore } from '../lib/recordStore.ts'

export const useFormsStore = recordStore('forms', 'forms', () => api.forms)

/** Makes the table for its answers, too; nothing half-made stays. */
export async function createForm(title: string): Promise<Form> {
  const columns: TableColumn[] = [{ id: 'c-name', type: 'text-short', label: 'Name', config: {} }]
  const table = await useTableStore.getState().createTable({ taskId: null, title: answersTitle(title), schema: { columns } })
  try {
    return await useFormsStore.getState().create({ title: title || 'Untitled form', tableId: table.id })
  } catch (error) {
    await api.tables.delete(table.id).catch(() => {})
    throw error
  }
}

/** With a way back: the same table gets a form again. */
export async function removeForm(form: Form): Promise<void> {
  const { remove, create } = useFormsStore.getState()
  const { title, description, tableId } = form
  let { id } = form
  await remove(id)
  recordUndoWithToast({
    label: `Delete “${title || 'Untitled form'}”`,
    undo: async () => {
      id = (await create({ title, description, tableId })).id
    },
    redo: () => remove(id),
  })
}

let writing: Promise<unknown> = Promise.resolve()

/** One after another, each on the columns as they are then: somebody else may have added some. */
export function changeFields(tableId: string, change: (columns: TableColumn[]) => TableColumn[]): Promise<void> {
  const done = writing.then(async () => {
    const table = await api.tables.get(tableId)
    if (!table) throw new Error('The table with the answers no longer exists.')
    await useTableStore.getState().setSchema(tableId, { ...table.schema, columns: change(table.schema.columns) })
  })
  writing = done.catch(() => {})
  return done
}

/** With a way back: the rows keep their answers, which are shown again with the field. */
export async function removeField(tableId: string, { id, label }: TableColumn): Promise<void> {
  let taken: { field: TableColumn; at: number } | null = null
  const remove = () =>
    changeFields(tableId, (columns) => {
      const at = columns.findIndex((column) => column.id === id)
      const field = columns[at]
      if (field) taken = { field, at }
      return columns.filter((column) => column.id !== id)
    })
  const bringBack = () =>
    changeFields(tableId, (columns) =>
      taken && !columns.some((column) => column.id === id) ? columns.toSpliced(taken.at, 0, taken.field) : columns,
    )
  await remove()
  recordUndoWithToast({ label: `Remove “${label}”`, toastIcon: 'delete', undo: bringBack, redo: remove })
}
