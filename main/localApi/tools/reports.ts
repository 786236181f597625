// What the workspace keeps on record: reports, decisions and forms.
import { bool, filledTexts, str } from '../mcp/arguments.ts'
import { boolean, creatingTool, listArgument, readTool, string } from '../mcp/defineTool.ts'
import { withinPatience } from '../mcp/patience.ts'
import { text, toolError, written } from '../mcp/results.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Reports, decisions and forms each get a tool that lists them and one that creates them, all
 * working through deps. The creating tools check their input first, then write, and answer with
 * the new id. Tables named for a report or a form are looked up before the record is made, so an
 * unknown id ends the call with nothing created. A report can also be generated in the same call,
 * with a wait that may end before its text is ready.
 */
const listReports = readTool({
  name: 'ombrix_list_reports',
  title: 'List reports',
  description: 'List reports with their source tables and last run. Read-only.',
  run(_args, deps) {
    const lines = deps.listReports().map(({ id, title }) => `${id} · ${title}`)
    return text(lines.join('\n') || 'No reports yet.')
  },
})

const createReport = creatingTool({
  name: 'ombrix_create_report',
  title: 'Create a report',
  description:
    'Create a report over one or more tables, and generate it now. Recipients and schedules are NOT settable here: a scheduled report is mailed out by Ombrix, and nothing on this surface may arrange for something to be sent. Set those in Ombrix if you want them.',
  input: {
    title: string(),
    tableIds: listArgument(string(), 'Tables the report reads.'),
    generate: boolean('Also run it now and return the output (default true).'),
  },
  required: ['title'],
  async run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_report needs a title.')
    const sourceTableIds = filledTexts(args.tableIds)
    // The search stops at the first unknown id, so the error names one table even when several are
    // missing. An empty list passes, since tableIds is not required.
    const missing = sourceTableIds.find((id) => !deps.getTable(id))
    if (missing) return toolError(`No table with id ${missing}.`)
    // The report is stored before it is generated, so every answer from here on can carry its id,
    // and a slow or failed run still leaves the report in place.
    const { id } = deps.createReport({ title, sourceTableIds })
    const said = `Created report ${id}: ${title}`
    if (!bool(args.generate, true)) return written(id, said)
    // No result is read as still running, not as failed. The answer warns against a retry because
    // calling this tool again would create a second report.
    const report = await withinPatience(deps.generateReport(id))
    if (!report) return written(id, `${said}\n\nIt is still being written. Don't create it again: its text will be in Ombrix.`)
    const answer = written(id, `${said}\n\n${report.output}`)
    // A failed run keeps the id and the output and only gains the error flag, so the caller learns
    // both that the report exists and that its run went wrong.
    return report.ok ? answer : { ...answer, isError: true }
  },
})

const listDecisions = readTool({
  name: 'ombrix_list_decisions',
  title: 'List decisions',
  description: 'List recorded decisions: what was decided, and its status. Read-only.',
  run(_args, deps) {
    const lines = deps.listDecisions().map(({ id, status, title }) => `${id} · [${status}] ${title}`)
    return text(lines.join('\n') || 'No decisions recorded yet.')
  },
})

const createDecision = creatingTool({
  name: 'ombrix_create_decision',
  title: 'Record a decision',
  description:
    'Record a decision: what was decided, why, and what it affects. Decisions are the record the workspace reasons about when something changes.',
  input: { title: string('What was decided.'), rationale: string('Why.'), status: string('proposed (default) | accepted') },
  required: ['title'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_decision needs a title.')
    // Only "accepted" is honoured. A missing status, or another word such as "rejected", is
    // recorded as proposed without an error.
    const status = str(args.status) === 'accepted' ? 'accepted' : 'proposed'
    const { id } = deps.createDecision({ title, rationale: str(args.rationale) || undefined, status })
    return written(id, `Recorded decision ${id}: ${title}`)
  },
})

const listForms = readTool({
  name: 'ombrix_list_forms',
  title: 'List forms',
  description: 'List OmbrixForms and the table each one writes into. Read-only.',
  run(_args, deps) {
    // The arrow is left out for a form that has no table.
    const lines = deps.listForms().map(({ id, title, tableId }) => `${id} · ${title}${tableId ? ` → table ${tableId}` : ''}`)
    return text(lines.join('\n') || 'No forms yet.')
  },
})

const createForm = creatingTool({
  name: 'ombrix_create_form',
  title: 'Create a form',
  description: 'Create a OmbrixForm that writes its submissions into a table.',
  input: { title: string(), tableId: string('The table submissions land in.') },
  required: ['title', 'tableId'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_form needs a title.')
    // The found table is needed twice: its id is what the form stores, and its title goes into the
    // reply.
    const table = deps.getTable(str(args.tableId))
    if (!table) return toolError('No table with that id — a form needs somewhere to put what people submit.')
    const { id } = deps.createForm({ title, tableId: table.id })
    return written(id, `Created form ${id}: ${title} → ${table.title}`)
  },
})

export const reportTools: readonly McpTool[] = [listReports, createReport, listDecisions, createDecision, listForms, createForm]
