// The stored forms. Their fields and answers are a table's columns and rows.
import { answersTitle, type Form, type FormDraft, type FormPatch } from '../../../shared/automation/forms.ts'
import { newId } from '../../../shared/newId.ts'
import { notify } from '../../db/notices.ts'
import { getActiveOrgId } from '../../db/session.ts'
import { inTransaction, sql } from '../../db/statements.ts'
import { fileOfTable } from '../../db/tableFiles.ts'
import { getTable, updateTable } from '../../db/tables.ts'

const selectForms = (rest: string, ...args: unknown[]): Form[] =>
  sql<unknown[], Form>(
    `SELECT id, title, description, table_id AS tableId, created_at AS createdAt, updated_at AS updatedAt,
     (SELECT count(*) FROM zv_rows WHERE zv_rows.table_id = zv_forms.table_id AND trashed_at IS NULL AND cells_json <> '{}') AS responses
     FROM zv_forms WHERE ${rest}`,
  ).all(...args)

export const listForms = (): Form[] => selectForms('org_id = ? ORDER BY updated_at DESC, rowid DESC', getActiveOrgId())
export const getForm = (id: string): Form | null => selectForms('id = ?', id)[0] ?? null

export function createForm({ title, description, tableId }: FormDraft): Form {
  if (typeof tableId !== 'string' || !tableId) throw new Error('A form needs a table for its answers.')
  const id = newId()
  const now = Date.now()
  inTransaction(() => {
    sql(
      'INSERT INTO zv_forms (id, title, description, table_id, created_at, updated_at, org_id) VALUES (@id, @title, @description, @tableId, @now, @now, @org)',
    ).run({ id, title: title ?? 'Untitled form', description: description ?? '', tableId, now, org: getActiveOrgId() })
    fileOfTable(tableId)
  })
  notify('automationChanged', 'forms')
  return getForm(id) as Form
}

/** The table stays the same for good. It is called as its form, unless somebody gave it a name of its own. */
export function updateForm(id: string, { title, description }: FormPatch): Form | null {
  inTransaction(() => {
    const before = getForm(id)
    const table = before && getTable(before.tableId)
    if (title && table?.title === answersTitle(before?.title)) updateTable(table.id, { title: answersTitle(title) })
    sql('UPDATE zv_forms SET title = coalesce(?, title), description = coalesce(?, description), updated_at = ? WHERE id = ?').run(
      title ?? null,
      description ?? null,
      Date.now(),
      id,
    )
  })
  notify('automationChanged', 'forms')
  return getForm(id)
}

/** The table with the answers stays, in Files: there was no other way to it than the form. */
export function deleteForm(id: string): boolean {
  const form = getForm(id)
  if (form) fileOfTable(form.tableId)
  const isGone = sql('DELETE FROM zv_forms WHERE id = ?').run(id).changes > 0
  if (isGone) notify('automationChanged', 'forms')
  return isGone
}
