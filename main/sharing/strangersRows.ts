// Rows that somebody else has written. What they name must come with them, and nothing of them may act by itself in this workspace.
import { isIP } from 'node:net'
import { importCustomWidgetContent } from '../../shared/customWidgets/content.ts'
import type { Mention } from '../../shared/mentions/mentions.ts'
import { newId } from '../../shared/newId.ts'
import { isObject, parseJson } from '../../shared/records/common.ts'
import { BUNDLE_TABLES, type BundleRow, type BundleTable, type BundleTables, type DeskBundle } from '../../shared/sharing/bundle.ts'
import { safeFileRow } from '../../shared/sharing/bundledFileTypes.ts'
import { columnFromOthers } from '../../shared/sharing/columnsFromOthers.ts'
import { PRIVATE_WIDGET_KINDS } from '../../shared/sharing/privateKinds.ts'
import { WEB_PAGE_KINDS } from '../../shared/sharing/publicWidget.ts'
import { toHttpUrl } from '../../shared/webAddress/toHttpUrl.ts'
import { bodyKeptElsewhere, FILE_KINDS, namesInContent, withOtherIds } from '../../shared/widgetContent/names.ts'
import { isPublicAddress } from '../files/outside.ts'
import { filesInRows } from './filesInRows.ts'
import { placeholderRow } from './publicRows.ts'
import { rowsOf } from './rekeyBundle.ts'

/** A page of the own network would be opened, with whatever its address does there, as soon as the desk is shown. */
function leadsInside({ hostname }: URL): boolean {
  const host = hostname.replace(/^\[|\]$/g, '').replace(/\.$/, '')
  if (isIP(host)) return !isPublicAddress(host)
  return !host.includes('.') || /\.(?:localhost|local|internal|lan|home|intranet|home\.arpa)$/i.test(host)
}

const MENTIONED: Readonly<Record<string, BundleTable>> = {
  desk: 'nodes',
  room: 'nodes',
  document: 'documents',
  widget: 'widgets',
  file: 'zv_files',
}
function cleanWidget(row: BundleRow, knows: (table: BundleTable, id: unknown) => boolean): BundleRow {
  const kind = String(row.kind)
  const content = typeof row.content === 'string' ? row.content : ''
  if (PRIVATE_WIDGET_KINDS.has(kind)) return placeholderRow(row)
  const clean: BundleRow = {
    ...row,
    content,
    parent_section_id: knows('widgets', row.parent_section_id) ? row.parent_section_id : null,
    // It would ask the user's own models by itself.
    living_paused: 1,
  }
  if (WEB_PAGE_KINDS.has(kind)) {
    const url = toHttpUrl(content)
    if (url && leadsInside(url)) return { ...placeholderRow(row), content: `A page in a private network, not opened: ${url.href}` }
    return { ...clean, content: url ? content : '' }
  }
  if (kind === 'custom') {
    const cameAlong = (mention: Mention) => {
      const table = Object.hasOwn(MENTIONED, mention.kind) ? MENTIONED[mention.kind] : undefined
      return table !== undefined && knows(table, mention.id)
    }
    return { ...clean, content: importCustomWidgetContent(content, cameAlong) }
  }
  const { tables, documents, files } = namesInContent(kind, content)
  const lost = [
    ...tables.filter((id) => !knows('zv_tables', id)),
    ...documents.filter((id) => !knows('documents', id)),
    ...files.filter((id) => !knows('zv_files', id)),
  ]
  const isNothingElse = bodyKeptElsewhere(kind, content) !== null || FILE_KINDS.has(kind)
  return { ...clean, content: lost.length && isNothingElse ? '' : withoutNames(content, lost) }
}

/** What did not come along could have the id of something here, which would then be shown, and sent on with the desk. */
const withoutNames = (text: string, lost: readonly string[]): string =>
  lost.length ? withOtherIds(text, new Map(lost.map((id) => [id, newId()]))) : text

export function withoutCommands(row: BundleRow): BundleRow {
  const schema = parseJson(row.schema_json)
  if (!isObject(schema) || !Array.isArray(schema.columns)) return row
  return { ...row, schema_json: JSON.stringify({ ...schema, columns: schema.columns.map(columnFromOthers) }) }
}

export function readStrangersTables(bundle: DeskBundle): BundleTables {
  const tables = Object.fromEntries(BUNDLE_TABLES.map((name) => [name, rowsOf(bundle, name)])) as BundleTables
  const ids = Object.fromEntries(BUNDLE_TABLES.map((name) => [name, new Set(tables[name].map(({ id }) => id))])) as Record<
    (typeof BUNDLE_TABLES)[number],
    Set<unknown>
  >
  const knows = (table: (typeof BUNDLE_TABLES)[number], id: unknown) => ids[table].has(id)
  const files = filesInRows(tables.zv_tables, tables.zv_rows)
  // A wire sends by itself what is written at its other end: to the user's own models, with a stranger's instruction, or to a site.
  const pages = new Set(tables.widgets.flatMap(({ id, kind }) => (WEB_PAGE_KINDS.has(String(kind)) ? [id] : [])))
  return {
    ...tables,
    nodes: tables.nodes.map((row) => ({
      ...row,
      depends_on: knows('nodes', row.depends_on) ? row.depends_on : null,
      attachments_json: null,
    })),
    widgets: tables.widgets.map((row) => cleanWidget(row, knows)),
    widget_links: tables.widget_links.map((row) =>
      pages.has(row.target_widget_id) || row.type === 'transform' ? { ...row, enabled: 0 } : row,
    ),
    zv_tables: tables.zv_tables.map((row) => ({ ...withoutCommands(row), task_id: knows('nodes', row.task_id) ? row.task_id : null })),
    zv_rows: tables.zv_rows.map((row, at) => {
      const lost = files[at]?.filter((id) => !knows('zv_files', id)) ?? []
      return lost.length ? { ...row, cells_json: withoutNames(String(row.cells_json), lost) } : row
    }),
    desk_layouts: tables.desk_layouts.filter(({ desk_id }) => knows('nodes', desk_id)),
    zv_files: tables.zv_files.flatMap((row) => {
      const safe = safeFileRow(row)
      return safe ? [{ ...safe, kind: 'file', parent_id: null, doc_id: null }] : []
    }),
  }
}

/** What would hang on something of this workspace, or on nothing. */
export function danglingReferences(bundle: DeskBundle): string[] {
  const nodes = new Set(rowsOf(bundle, 'nodes').map(({ id }) => id))
  const widgets = new Set(rowsOf(bundle, 'widgets').map(({ id }) => id))
  const tables = new Set(rowsOf(bundle, 'zv_tables').map(({ id }) => id))
  const isLost = (among: ReadonlySet<unknown>, id: unknown) => id !== null && id !== undefined && !among.has(id)
  return [
    ...rowsOf(bundle, 'nodes')
      .filter(({ parent_id }) => isLost(nodes, parent_id))
      .map(({ id, title, parent_id }) => `node ${id} ("${title}") is filed under ${parent_id}, which is not in the bundle`),
    ...rowsOf(bundle, 'widgets')
      .filter(({ task_id }) => !nodes.has(task_id))
      .map(({ id, task_id }) => `widget ${id} belongs to desk ${task_id}, which is not in the bundle`),
    ...rowsOf(bundle, 'widget_links').flatMap(({ id, source_widget_id, target_widget_id }) =>
      [source_widget_id, target_widget_id]
        .filter((end) => !widgets.has(end))
        .map((end) => `link ${id} reaches widget ${end}, which is not in the bundle`),
    ),
    ...rowsOf(bundle, 'zv_rows')
      .filter(({ table_id }) => !tables.has(table_id))
      .map(({ id, table_id }) => `row ${id} belongs to table ${table_id}, which is not in the bundle`),
  ]
}
