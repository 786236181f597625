// The custom widgets that the user keeps, to be put on other desks.
import type { LibraryDraft } from '../../../bridge/families/customWidget.ts'
import { CUSTOM_WIDGET_MAX_CODE_BYTES } from '../../../shared/assistant/proposals.ts'
import { newId } from '../../../shared/newId.ts'
import type { Result } from '../../../shared/records/common.ts'
import type { CustomWidgetRecord } from '../../../shared/records/customWidget.ts'
import { inTransaction, sql, sqlValue } from '../../db/statements.ts'

type Row = Omit<CustomWidgetRecord, 'net'> & { net: number }

const select = (rest: string, ...args: unknown[]): CustomWidgetRecord[] =>
  sql<unknown[], Row>(
    `SELECT id, name, spec, code, icon, net, width, height, use_count AS useCount, created_at AS createdAt, updated_at AS updatedAt
     FROM zv_custom_widgets ${rest}`,
  )
    .all(...args)
    .map((row) => ({ ...row, net: row.net === 1 }))

/** The one that was changed last comes first. */
export const listCustomWidgets = (): CustomWidgetRecord[] => select('ORDER BY updated_at DESC, id')
export const getCustomWidget = (id: string): CustomWidgetRecord | null => select('WHERE id = ?', id)[0] ?? null

export function saveCustomWidget(draft: LibraryDraft): Result<{ widget: CustomWidgetRecord }> {
  const { code } = draft
  if (typeof code !== 'string' || !code.trim()) return { ok: false, error: 'There is no generated work widget to save yet.' }
  if (Buffer.byteLength(code) > CUSTOM_WIDGET_MAX_CODE_BYTES) return { ok: false, error: 'This work widget is too large to save.' }
  const id = draft.id || newId()
  const widget = inTransaction(() => {
    sql(`INSERT INTO zv_custom_widgets (id, name, spec, code, icon, net, width, height, use_count, created_at, updated_at)
      VALUES (@id, @name, @spec, @code, @icon, @net, @width, @height, 0, @now, @now)
      ON CONFLICT (id) DO UPDATE SET name = excluded.name, spec = excluded.spec, code = excluded.code, icon = excluded.icon,
        net = excluded.net, width = excluded.width, height = excluded.height, updated_at = excluded.updated_at`).run({
      id,
      code,
      name: draft.name?.trim() || 'Untitled work widget',
      spec: draft.spec ?? '',
      icon: draft.icon || 'widgets',
      net: draft.net ? 1 : 0,
      width: Math.round(draft.width ?? 420),
      height: Math.round(draft.height ?? 360),
      now: Date.now(),
    })
    return getCustomWidget(id)
  })
  return widget ? { ok: true, widget } : { ok: false, error: 'Saved work widget could not be read back.' }
}

export function deleteCustomWidget(id: string): { ok: true } {
  sql('DELETE FROM zv_custom_widgets WHERE id = ?').run(id)
  return { ok: true }
}

export function markCustomWidgetUsed(id: string): { ok: true } {
  sql('UPDATE zv_custom_widgets SET use_count = use_count + 1 WHERE id = ?').run(id)
  return { ok: true }
}

export const mostCustomWidgetsOnADesk = (): number =>
  sqlValue<[], number>(
    `SELECT count(*) FROM widgets WHERE kind = 'custom' AND task_id IS NOT NULL AND trashed_at IS NULL
     GROUP BY task_id ORDER BY count(*) DESC LIMIT 1`,
  ).get() ?? 0
