// Reusable sets of widgets, made from desks.
import { newId } from '../../shared/newId.ts'
import { layoutWidgetsInMode } from '../../shared/placement/sections.ts'
import type { Spot } from '../../shared/placement/types.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import type { Template, TemplateWidget } from '../../shared/records/desk.ts'
import type { Widget } from '../../shared/records/widget.ts'
import { bodyKeptElsewhere } from '../../shared/widgetContent/names.ts'
import { readStoredDocument, type StoredDocument } from './documents.ts'
import { sql, sqlValue } from './statements.ts'
import { readStoredTable, type StoredTableWithRows } from './tables.ts'
import { wiresFrom } from './widgetLinks.ts'
import { listWidgetsByTask } from './widgets.ts'

const SECTION_INSET = 48

/** Documents and tables by their ids, as they were when the template was saved. */
export interface KeptBodies {
  documents: ReadonlyMap<string, StoredDocument>
  tables: ReadonlyMap<string, StoredTableWithRows>
}

function writeBodies(widgets: readonly TemplateWidget[]): string {
  const documents = new Map<string, StoredDocument>()
  const tables = new Map<string, StoredTableWithRows>()
  for (const { type, id } of widgets.flatMap(({ kind, content }) => bodyKeptElsewhere(kind, content) ?? [])) {
    const document = type === 'document' && readStoredDocument(id)
    const table = type === 'table' && readStoredTable(id)
    if (document) documents.set(id, document)
    if (table) tables.set(id, table)
  }
  return JSON.stringify({ documents: [...documents], tables: [...tables] })
}

/** Templates of earlier releases kept none: theirs are copied as they are. */
export function bodiesOfTemplate(id: string): KeptBodies {
  const stored = sqlValue<[string], string | null>('SELECT bodies_json FROM templates WHERE id = ?').get(id)
  const { documents, tables } = JSON.parse(stored ?? '{"documents":[],"tables":[]}')
  return { documents: new Map(documents), tables: new Map(tables) }
}

/** A countdown that ran on the desk begins anew on the next. */
function atRest(widget: TemplateWidget): TemplateWidget {
  const timer = widget.kind === 'timer' && parseJson(widget.content)
  return isObject(timer) ? { ...widget, content: JSON.stringify({ ...timer, elapsedSec: 0, state: 'idle', startedAt: null }) } : widget
}

export function listTemplates(): Template[] {
  return sql<[], Omit<Template, 'widgets'> & { widgets: string }>(
    `SELECT id, name, description, source_task_id AS sourceTaskId, widgets_json AS widgets, created_at AS createdAt FROM templates
     ORDER BY created_at DESC, rowid DESC`,
  )
    .all()
    .map((row) => ({ ...row, widgets: (JSON.parse(row.widgets) as TemplateWidget[]).map(atRest) }))
}

export function createTemplate(draft: Pick<Template, 'name' | 'widgets'> & Partial<Template>): Template {
  const { name, description = '', sourceTaskId = null } = draft
  const widgets = draft.widgets.map(atRest)
  const template: Template = { id: newId(), name, description, sourceTaskId, widgets, createdAt: Date.now() }
  sql(
    `INSERT INTO templates (id, name, description, source_task_id, widgets_json, bodies_json, created_at)
     VALUES (@id, @name, @description, @sourceTaskId, @widgets, @bodies, @createdAt)`,
  ).run({ ...template, widgets: JSON.stringify(widgets), bodies: writeBodies(widgets) })
  return template
}

/** Takes the desk's widgets, or the listed ones with everything in the listed sections. */
export function createTemplateFromTask(taskId: string, name: string, description = '', widgetIds?: readonly string[]): Template {
  const listed = widgetIds && new Set(widgetIds)
  const all = listWidgetsByTask(taskId)
  const taken = all.filter((widget) => !widget.archived && (!listed || listed.has(widget.id) || listed.has(widget.parentSectionId ?? '')))
  const ids = new Set(taken.map(({ id }) => id))
  const places = placesInSections(all)
  const widgets = taken.map((widget): TemplateWidget => {
    const { id, kind, title, content, x, y, width, height, color, layout, parentSectionId, livingQuery, livingPaused } = widget
    const isInside = parentSectionId !== null && ids.has(parentSectionId)
    const wires = wiresFrom(id, ids)
    return {
      ...{ id, kind, title, content, width, height, color },
      ...(isInside ? { x, y, parentSectionId } : (places.get(id) ?? { x, y })),
      ...(layout && { layout }),
      ...(livingQuery && { livingQuery, livingPaused }),
      ...(wires.length && { wires }),
    }
  })
  return createTemplate({ name, description, widgets, sourceTaskId: taskId })
}

/** Where they stand on the desk when their section stays behind: places in one count from its content, and mean nothing where it lines them up. */
function placesInSections(widgets: readonly Widget[]): Map<string, Spot> {
  return new Map(
    widgets
      .filter(({ kind }) => kind === 'section')
      .flatMap((section) => {
        const children = widgets.filter(({ parentSectionId, archived }) => parentSectionId === section.id && !archived)
        const isFree = !section.layout || section.layout === 'free'
        const cells = layoutWidgetsInMode(isFree ? 'free' : 'grid', children, 0)
        return children.map(({ id }, index): [string, Spot] => {
          const { x = 0, y = 0 } = cells[index] ?? {}
          return [id, { x: section.x + SECTION_INSET + x, y: section.y + SECTION_INSET + y }]
        })
      }),
  )
}

export function deleteTemplate(id: string): boolean {
  return sql('DELETE FROM templates WHERE id = ?').run(id).changes > 0
}
