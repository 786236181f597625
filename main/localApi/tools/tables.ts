// Tables, their columns and their rows.
import { chosenBesides } from '../../../shared/cells/chosenOptions.ts'
import { isObject } from '../../../shared/records/common.ts'
import type { Cells, SelectOption, TableColumn } from '../../../shared/records/table.ts'
import { str } from '../mcp/arguments.ts'
import { REFUSED, resolveDesk } from '../mcp/checks.ts'
import { anyRecord, creatingTool, editingTool, listArgument, number, offset, readTool, record, string } from '../mcp/defineTool.ts'
import { page, text, toolError, written } from '../mcp/results.ts'
import {
  columnLabels,
  isSelect,
  leftOut,
  MCP_COLUMN_TYPES,
  newStamp,
  refusalOf,
  resolveCells,
  schemaFromColumns,
  selectOptions,
} from '../mcp/tableSchema.ts'
import { rowLine, tableHead } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lists tables, pages through their rows, and creates or changes tables, columns and rows through
 * deps. Callers may name a column by label or by id; for rows, resolveCells turns those keys into
 * cells, and refusalOf decides whether a call for a single row goes ahead. Column changes rebuild
 * the schema around the existing columns and keep their ids, because stored cells depend on them.
 * Tools that work on an existing table look it up first, and a missing table or a refused update
 * comes back as a tool error.
 */
const NO_TABLE = 'No table with that id.'
const NO_OBJECT = 'cells must be an object.'
/**
 * A call with more rows than this is refused whole, not cut down to fit.
 */
const MOST_ROWS = 500
/**
 * Limits only how many skipped rows are spelled out in the reply; the structured result still
 * counts all of them. With 14 skipped, ten are described and the text ends in "and 4 more".
 */
const MOST_NAMED = 10

const listTables = readTool({
  name: 'ombrix_list_tables',
  title: 'List tables',
  description: 'List tables with their column names (labels and ids). Read-only.',
  run(_args, deps) {
    const tables = deps.listTables().map(({ id, title, schema }) => {
      // The id is printed beside each label because the column and row tools accept either one,
      // and an id still works after the heading has been renamed.
      return `${id} · ${title}\n    columns: ${schema.columns.map((column) => `${column.label} (${column.type}, id ${column.id})`).join(', ')}`
    })
    return text(tables.join('\n') || 'No tables yet.')
  },
})

const tableRows = readTool({
  name: 'ombrix_table_rows',
  title: 'Read table rows',
  description: 'Read the rows of a table as tab-separated text with a header row of column labels. Read-only.',
  input: { tableId: string('The table id.'), limit: number('Max rows (default 200, max 2000).'), offset },
  required: ['tableId'],
  run(args, deps) {
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError(NO_TABLE)
    // Built ahead of the rows so that an empty table still shows its column headings, which a
    // caller needs before adding the first row.
    const head = `# ${table.title}\n${tableHead(table)}\n`
    const rows = deps.listRows(table.id)
    return text(rows.length ? page(rows, args, { usual: 200, most: 2000, head, line: rowLine(table) }) : `${head}(no rows)`)
  },
})

const createTable = creatingTool({
  name: 'ombrix_create_table',
  title: 'Create a table',
  description: `Create a table with typed columns, optionally ON a desk so it appears on that canvas. Use this when nothing existing fits — ombrix_add_table_row only appends to a table that already exists. Column types: ${MCP_COLUMN_TYPES.join(', ')}. Give "options" for a select column. Returns the table id, which ombrix_add_table_row takes.`,
  input: {
    title: string('Table title.'),
    columns: listArgument(
      record(
        { label: string(), type: string(MCP_COLUMN_TYPES.join(' | ')), options: listArgument(string(), 'Choices, for a select column.') },
        ['label'],
      ),
      'Columns in order. Each is { label, type, options? }.',
    ),
    deskId: string('Desk to put it on (optional; omit to create it unfiled).'),
  },
  required: ['title', 'columns'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_table needs a title.')
    const desk = resolveDesk(deps, args.deskId)
    if ('error' in desk) return toolError(desk.error)
    // The schema is built before anything is stored, so a bad column list leaves no half-made
    // table behind.
    const built = schemaFromColumns(args.columns)
    if ('error' in built) return toolError(built.error)
    const { id } = deps.createTable({ taskId: desk.id, title, schema: built.schema })
    // The widget's content is just the table's id, so the desk shows the table itself and not a
    // copy. Without a desk the table is filed instead, and the reply says how to place it.
    if (desk.id) deps.createWidget({ taskId: desk.id, kind: 'table', title, content: id })
    else deps.fileTable(id)
    const columns = built.schema.columns.map(({ label, type }) => `${label} (${type})`).join(', ')
    const place = desk.id ? 'It is on the desk.' : 'It is not on a desk; pass deskId to place it.'
    return written(id, `Created table ${id}: "${title}" — ${columns}. ${place}`)
  },
})

const addColumn = creatingTool({
  name: 'ombrix_add_table_column',
  title: 'Add a table column',
  description: `Add a column to an existing table. Existing rows simply have no value in it yet — nothing is rewritten. Types: ${MCP_COLUMN_TYPES.join(', ')}.`,
  input: {
    tableId: string(),
    label: string('Column heading.'),
    type: string('Column type (default text-short).'),
    options: listArgument(string(), 'Choices, for a select column.'),
  },
  required: ['tableId', 'label'],
  run(args, deps) {
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError(NO_TABLE)
    const label = str(args.label)
    if (!label) return toolError('ombrix_add_table_column needs a label.')
    const { columns } = table.schema
    // The comparison ignores case because ombrix_update_table_column finds columns that way. With
    // both "Status" and "status" in a table, a label would reach only the first of them.
    if (columns.some((column) => column.label.toLowerCase() === label.toLowerCase()))
      return toolError(`"${table.title}" already has a column called "${label}".`)
    // A list of one goes through the same builder as a new table, so types and choices follow the
    // same rules in both tools.
    const built = schemaFromColumns([{ label, type: args.type, options: args.options }])
    if ('error' in built) return toolError(built.error)
    // The rest of the schema is carried over and the new column goes last, which leaves the order
    // of the present columns alone.
    const changed = deps.updateTable(table.id, { schema: { ...table.schema, columns: [...columns, ...built.schema.columns] } })
    if (!changed) return toolError(REFUSED)
    return written(table.id, `Added column "${label}" to ${table.title}. Existing rows have no value in it yet.`)
  },
})

const updateColumn = editingTool({
  name: 'ombrix_update_table_column',
  title: 'Edit a table column',
  description:
    'Rename a column, or replace the choices on a select column. The column KEEPS its id, so every existing row keeps its value — this renames the heading, it does not move data.',
  input: {
    tableId: string(),
    column: string('The column to change, by current label or id.'),
    label: string('New heading.'),
    options: listArgument(string(), 'New choices, for a select column.'),
  },
  required: ['tableId', 'column'],
  run(args, deps) {
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError(NO_TABLE)
    const asked = str(args.column).toLowerCase()
    // The first column whose id or label matches wins, whatever the case of the letters.
    const column = table.schema.columns.find(({ id, label }) => id.toLowerCase() === asked || label.toLowerCase() === asked)
    if (!column) return toolError(`No column "${str(args.column)}". Columns: ${columnLabels(table)}.`)
    // Presence is tested, not content: leaving label out keeps the present heading, while passing
    // an empty one is refused on the next line.
    const label = 'label' in args ? str(args.label) : column.label
    if (!label) return toolError('A column needs a heading.')
    // A copy is changed and the found column is left as it was, since its old label is needed for
    // the reply and the object itself for the swap below. The copy keeps the id, so the cells in
    // existing rows still belong to it.
    const next: TableColumn = { ...column, label }
    let kept: SelectOption[] = []
    if ('options' in args) {
      if (!isSelect(column.type)) return toolError(`"${column.label}" is a ${column.type} column — options only apply to select columns.`)
      const options = selectOptions(args.options, `o-${newStamp()}`, column.config.options)
      // Choices that rows still hold but the new list leaves out are added after the new ones, so
      // no row points at a choice that is gone. If the new list is Open and Done while a row holds
      // Blocked, the column ends up with Open, Done, Blocked, and the reply names Blocked as kept.
      kept = chosenBesides(options, column, deps.listRows(table.id))
      next.config = { ...column.config, options: [...options, ...kept] }
    }
    // Comparing by identity works because the column was taken from this same array; the changed
    // one lands in the old one's position.
    const columns = table.schema.columns.map((one) => (one === column ? next : one))
    if (!deps.updateTable(table.id, { schema: { ...table.schema, columns } })) return toolError(REFUSED)
    const renamed = label === column.label ? '' : ` → "${label}"`
    const stays = kept.length ? ` Kept because rows have them: ${kept.map((option) => `"${option.label}"`).join(', ')}.` : ''
    return written(table.id, `Updated column "${column.label}"${renamed} in ${table.title}.${stays}`)
  },
})

const addRow = creatingTool({
  name: 'ombrix_add_table_row',
  title: 'Add a table row',
  description:
    'Append a row to a table. cells is an object keyed by column label or column id (see ombrix_list_tables). Unknown keys are reported and ignored.',
  input: { tableId: string('The table id.'), cells: anyRecord('Column label/id → value.') },
  required: ['tableId', 'cells'],
  run(args, deps) {
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError(NO_TABLE)
    if (!isObject(args.cells)) return toolError(NO_OBJECT)
    const resolved = resolveCells(table, args.cells)
    // The refusal is settled before the row is created. Keys that don't stop the call are
    // mentioned at the end of the reply through leftOut.
    const refusal = refusalOf(table, resolved)
    if (refusal) return toolError(refusal)
    const { id } = deps.createRow({ tableId: table.id, cells: resolved.cells })
    return written(id, `Added row ${id} to ${table.title}${leftOut(resolved)}`)
  },
})

const addRows = creatingTool({
  name: 'ombrix_add_table_rows',
  title: 'Add table rows',
  description:
    'Append MANY rows to a table in one call. Use this instead of calling ombrix_add_table_row repeatedly — twenty rows should be one request, not twenty. Each row is an object keyed by column label or id. Rows are added in order; if one is unusable the rest still land and the reply says which failed.',
  input: {
    tableId: string(),
    rows: listArgument(anyRecord(), 'Each entry is { "Column": value, ... }, same shape as ombrix_add_table_row takes.'),
  },
  required: ['tableId', 'rows'],
  run(args, deps) {
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError(NO_TABLE)
    // Anything but an array counts as empty and is refused just below.
    const rows: unknown[] = Array.isArray(args.rows) ? args.rows : []
    if (!rows.length) return toolError('rows must be a non-empty array.')
    // This check comes before any row is read or written, so a caller can split the list and send
    // it again without creating duplicates.
    if (rows.length > MOST_ROWS) return toolError(`${rows.length} rows is too many for one call — send at most ${MOST_ROWS}.`)
    // Sets, so that a wrong heading repeated in 300 rows is reported once.
    const unknown = new Set<string>()
    const unread = new Set<string>()
    const skipped: string[] = []
    const drafts: { cells: Cells }[] = []
    for (const [at, row] of rows.entries()) {
      // An entry that isn't an object becomes null, which the optional chaining below passes over
      // until it is recorded as skipped.
      const resolved = isObject(row) ? resolveCells(table, row) : null
      for (const key of resolved?.unknown ?? []) unknown.add(key)
      for (const label of resolved?.unread ?? []) unread.add(label)
      // One usable cell is enough to keep a row; its other keys are only reported. A row with no
      // usable cell is skipped, so no blank row is added.
      if (resolved && Object.keys(resolved.cells).length) drafts.push({ cells: resolved.cells })
      else {
        // When a skipped row has both unknown keys and values that don't fit, the misfit is the
        // fault given. Positions are counted from 1, so the first entry is "row 1".
        const fault = resolved?.unread.length ? 'no value fits its column' : 'no key matched a column'
        skipped.push(`row ${at + 1}: ${resolved ? fault : 'not an object'}`)
      }
    }
    // All usable rows go in one call, in the order given, and the call is left out when there are
    // none.
    const ids = drafts.length ? deps.createRows(table.id, drafts).map(({ id }) => id) : []
    const more = skipped.length > MOST_NAMED ? `; and ${skipped.length - MOST_NAMED} more` : ''
    // A size or length of 0 makes its entry the number 0 instead of a sentence, and the filter
    // below drops it. A call where everything fits therefore answers with the first sentence
    // alone.
    const said = [
      `Added ${ids.length} of ${rows.length} ${rows.length === 1 ? 'row' : 'rows'} to ${table.title}.`,
      unknown.size && `Ignored unknown columns: ${[...unknown].join(', ')}.`,
      unread.size && `Some values do not fit their column: ${[...unread].join(', ')}.`,
      skipped.length && `Skipped — ${skipped.slice(0, MOST_NAMED).join('; ')}${more}.`,
    ]
    const answer = text(said.filter((part) => part).join(' '))
    // The error flag is set only when nothing was added. The ids cover just the rows that landed:
    // three rows with the second skipped give two ids, so they can't be matched to the request by
    // position.
    return { ...answer, structuredContent: { ids, added: ids.length, skipped: skipped.length }, ...(!ids.length && { isError: true }) }
  },
})

const updateRow = editingTool({
  name: 'ombrix_update_table_row',
  title: 'Edit a table row',
  description:
    'Change cells in an existing row. Keys are column labels or ids, exactly as ombrix_add_table_row takes them. Only the cells you pass change.',
  input: {
    tableId: string('The table the row is in.'),
    rowId: string('The row id (the first column of ombrix_table_rows).'),
    cells: anyRecord('Column label/id → new value.'),
  },
  required: ['tableId', 'rowId', 'cells'],
  run(args, deps) {
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError(NO_TABLE)
    const row = deps.getRow(table.id, str(args.rowId))
    if (!row) return toolError('No row with that id.')
    if (!isObject(args.cells)) return toolError(NO_OBJECT)
    const resolved = resolveCells(table, args.cells)
    const refusal = refusalOf(table, resolved)
    if (refusal) return toolError(refusal)
    // Old cells are spread first and new ones over them, so cells that weren't named stay. Old
    // cells { a: 1, b: 2 } with a new b of 3 are sent as { a: 1, b: 3 }.
    if (!deps.updateRow(row.id, { cells: { ...row.cells, ...resolved.cells } })) return toolError(REFUSED)
    return written(row.id, `Updated row ${row.id} in ${table.title}${leftOut(resolved)}`)
  },
})

export const tableTools: readonly McpTool[] = [listTables, tableRows, createTable, addColumn, updateColumn, addRow, addRows, updateRow]
