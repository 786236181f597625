// Widgets that live in Files and stand on any number of desks.

import type { Cells, TableColumn } from '../../../shared/records/table.ts'
import { newMindmapContent } from '../../../shared/widgetContent/mindmap.ts'
import { appendTasksToTaskList, newTaskListContent } from '../../../shared/widgetContent/taskList.ts'
import { appendToWidgetText, newCardContent } from '../../../shared/widgetContent/text.ts'
import { widgetFileTypeLabel } from '../../../shared/widgetFileTypes.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { filledTexts, listOf, mcpItems, mcpOutline, str } from '../mcp/arguments.ts'
import { resolveDesk } from '../mcp/checks.ts'
import { anyRecord, creatingTool, editingTool, listArgument, record, string } from '../mcp/defineTool.ts'
import { bodyArguments } from '../mcp/documentBodies.ts'
import { plural, toolError, written } from '../mcp/results.ts'
import { coerceForColumn, schemaFromColumns } from '../mcp/tableSchema.ts'
import type { Arguments, McpTool } from '../mcp/types.ts'

/**
 * Creates widget files and changes them later, with the content shaped by their kind. Creation
 * checks kind, title and desk, then builds the content, stores the file and last places it on the
 * desk if one was given. A file of kind table holds only the id of a table kept elsewhere, so
 * adding rows means looking that table up. An update takes text, items, rows and title in that
 * order, writes each as it is reached, and gathers what was done for the reply.
 */
const KINDS = ['sticky', 'note', 'markdown', 'card', 'task-list', 'table', 'mindmap']
const item = record({ title: string(), dueAt: string() })

/** Rows given by position; a row without text is an empty row. */
function rowsByPosition(columns: readonly TableColumn[], rows: unknown): { cells: Cells }[] {
  // Entries that aren't arrays are dropped, so fewer rows may come back than were given. The walk
  // goes over the columns, so surplus values are ignored and blank ones leave no key: for columns
  // A, B, C the row ["x", "", "z"] sets only A and C.
  return listOf(rows)
    .filter((row): row is unknown[] => Array.isArray(row))
    .map((row) => ({
      cells: Object.fromEntries(
        columns.flatMap((column, at) => (str(row[at]) ? [[column.id, coerceForColumn(column, str(row[at]))]] : [])),
      ),
    }))
}

function newTable(title: string, args: Arguments, deps: WorkspaceDeps): string {
  const labels = filledTexts(args.columns)
  // Without usable headings the table gets a single Name column, so rows sent along keep just
  // their first value.
  const built = schemaFromColumns((labels.length ? labels : ['Name']).map((label) => ({ label })))
  // The return value is always a table id, so a schema error has to leave as an exception; it does
  // so before a table is created.
  if ('error' in built) throw new Error(built.error)
  const table = deps.createTable({ taskId: null, title, schema: built.schema })
  // The columns are read from the stored table and not from the built schema, so the cells are
  // keyed by the ids the table really has.
  deps.createRows(table.id, rowsByPosition(table.schema.columns, args.rows))
  return table.id
}

/**
 * For a table this does more than build a string: it creates the table and its rows. Call it once
 * per file, and only after the other arguments have been checked.
 */
function contentFor(kind: string, title: string, args: Arguments, deps: WorkspaceDeps): string {
  switch (kind) {
    case 'card':
      return newCardContent(title, str(args.text))
    case 'task-list':
      return newTaskListContent(mcpItems(args.items))
    case 'mindmap':
      return newMindmapContent(title, mcpOutline(args.outline))
    case 'table':
      return newTable(title, args, deps)
    // Sticky, note and markdown end here, with the plain text as their content.
    default:
      return str(args.text)
  }
}

const createFile = creatingTool({
  name: 'ombrix_create_widget_file',
  title: 'Create a work widget file',
  description:
    'Create a WIDGET FILE: a work widget that lives in Files on its own (like a document) and can be placed on any number of desks, every copy kept in sync. kind "sticky" | "note" | "markdown" take text; "card" takes text as its body; "task-list" takes items; "table" takes columns + rows; "mindmap" takes an outline (the title is the root). Give deskId to also put it on a desk.',
  input: {
    kind: string(KINDS.join(' | ')),
    title: string('The file name.'),
    text: string('For sticky / note / markdown / card.'),
    items: listArgument(item, 'For task-list: [{ title, dueAt? (ISO date) }].'),
    columns: listArgument(string(), 'For table: column headings.'),
    rows: listArgument(bodyArguments.row, 'For table: rows, each an array of cell strings.'),
    outline: listArgument(anyRecord(), 'For mindmap: [{ label, children?: [...] }] under the root (the title).'),
    deskId: string('Also place a linked copy on this desk (optional).'),
  },
  required: ['kind', 'title'],
  run(args, deps) {
    const kind = str(args.kind)
    // An unknown kind has to be stopped here, because contentFor would treat it as plain text.
    if (!KINDS.includes(kind)) return toolError(`Unknown kind "${kind}". Use one of ${KINDS.join(', ')}.`)
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_widget_file needs a title.')
    const desk = resolveDesk(deps, args.deskId)
    if ('error' in desk) return toolError(desk.error)
    // The content is worked out before the call is made, so a table exists by the time a file
    // refers to it.
    const { id } = deps.createWidgetFile({ kind, title, content: contentFor(kind, title, args, deps) })
    if (desk.id) deps.placeWidgetFile(id, { taskId: desk.id })
    return written(id, `Created ${widgetFileTypeLabel(kind)} file ${id}: ${title}.${desk.id ? ' It is on the desk.' : ''}`)
  },
})

const updateFile = editingTool({
  name: 'ombrix_update_widget_file',
  title: 'Update a widget file',
  description:
    'Change a work widget file (a documents entry of type widget). text appends to a sticky / note / markdown / card (operation "replace" rewrites it); items ADD tasks to a task list; rows ADD rows to a table; title renames it. Every desk the file is placed on updates with it.',
  input: {
    id: string('The work widget file id (a document id).'),
    title: string(),
    text: string(),
    operation: string('append (default) | replace — for text only.'),
    items: listArgument(item),
    rows: listArgument(bodyArguments.row),
  },
  required: ['id'],
  run(args, deps) {
    const id = str(args.id)
    const file = deps.getWidgetFile(id)
    if (!file) return toolError('No work widget file with that id.')
    const { kind } = file
    const done: string[] = []
    const words = str(args.text)
    // Empty text means no change, so "replace" with an empty string does not clear a file.
    if (words) {
      // Any operation other than "replace" appends. A null result marks a kind that holds no text,
      // and nothing is written for it.
      const content = appendToWidgetText(kind, file.content, words, str(args.operation) === 'replace' ? 'replace' : 'append')
      if (content === null) return toolError(`A ${kind} file has no text to write; change it in the app.`)
      deps.updateWidgetFile(id, { content })
      done.push('text')
    }
    const items = mcpItems(args.items)
    if (items.length) {
      if (kind !== 'task-list') return toolError('items only apply to a task-list file.')
      const content = appendTasksToTaskList(file.content, items)
      if (content === null) return toolError("This task list shows a desk's tasks rather than its own.")
      deps.updateWidgetFile(id, { content })
      done.push(`${items.length} ${plural(items.length, 'task')}`)
    }
    if (listOf(args.rows).length) {
      if (kind !== 'table') return toolError('rows only apply to a table file.')
      // The rows go into the table that the content names. The file itself isn't written, since
      // its content remains the same id.
      const table = deps.getTable(file.content.trim())
      if (!table) return toolError("The file's table no longer exists.")
      // The reply counts the rows created, not the entries sent: "a" followed by ["b"] passes the
      // length check as two entries but adds one row.
      const added = deps.createRows(table.id, rowsByPosition(table.schema.columns, args.rows)).length
      done.push(`${added} ${plural(added, 'row')}`)
    }
    const title = str(args.title)
    if (title) {
      deps.updateWidgetFile(id, { title })
      done.push('title')
    }
    // An empty list means that no step wrote anything, so the call is answered as an error that
    // names what could be given.
    return done.length
      ? written(id, `Updated ${id}: ${done.join(', ')}.`)
      : toolError('Nothing to change: give text, items, rows or a title.')
  },
})

export const widgetFileTools: readonly McpTool[] = [createFile, updateFile]
