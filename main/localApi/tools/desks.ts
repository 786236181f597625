// Desks, templates and plans, and the search over everything.

import { bool, num, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE, REFUSED, requireDesk } from '../mcp/checks.ts'
import { boolean, creatingTool, editingTool, number, offset, readTool, string } from '../mcp/defineTool.ts'
import { page, plural, Room, text, toolError, written } from '../mcp/results.ts'
import { day, fields, giveWay, readWidget, type ShownWidget } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Searches the workspace and lists, reads, creates and edits desks, with templates and project
 * plans beside them. Reading a desk is the involved part: its widgets become text sections one at
 * a time until the limit or the room for the answer runs out, and the reply then names the offset
 * to go on from. Editing a desk and saving one as a template both start at requireDesk and stop at
 * its error. The smallest query length below is also written out in words in the search error, so
 * the two must change together.
 */
const LEAST_QUERY = 2
/**
 * Kept in the singular, because plural is given it together with the count.
 */
const WIDGETS = 'work widget'

const search = readTool({
  name: 'ombrix_search',
  title: 'Search the workspace',
  description:
    'Search the whole Ombrix workspace: desks, documents, tables, files, knowledge, calendar events, meetings, mail. Returns typed hits with ids you can pass to the read tools. Read-only.',
  input: { query: string('What to look for (2+ characters).'), limit: number('Max hits (default 20, max 40).') },
  required: ['query'],
  async run(args, deps) {
    const query = str(args.query)
    if (query.length < LEAST_QUERY) return toolError('ombrix_search needs a query of at least 2 characters.')
    // The cut comes after the search has answered, so the limit shortens the reply and not the
    // search itself. It is 20 by default, with 1 and 40 as its bounds.
    const hits = (await deps.searchAll(query)).slice(0, num(args.limit, 20, 1, 40))
    if (!hits.length) return text(`Nothing in the workspace matches "${query}" — an honest zero.`)
    // A hit takes two lines, the second indented for the snippet. The bracket after the title
    // appears just for hits that carry a docType.
    const lines = hits.map(({ type, id, title, docType, snippet }) => {
      return `${type} · ${id} · ${title}${docType ? ` (${docType})` : ''}\n    ${snippet}`
    })
    return text(lines.join('\n'))
  },
})

const listDesks = readTool({
  name: 'ombrix_list_desks',
  title: 'List desks',
  description:
    'List desks (the focus workspaces / canvases) and folders with their status. Desk ids are what ombrix_create_work_item and ombrix_create_time_block accept as deskId. Read-only.',
  input: { includeDone: boolean('Include desks whose status is done (default false).'), limit: number('Max rows (default 100).'), offset },
  run(args, deps) {
    const withDone = bool(args.includeDone, false)
    // Nodes of other kinds are left out whatever their status. The status test applies to folders
    // as well as desks, so a folder that is done is hidden too unless includeDone is set.
    const desks = deps.listNodes().filter(({ kind, status }) => (kind === 'task' || kind === 'folder') && (withDone || status !== 'done'))
    if (!desks.length) return text('No desks yet.')
    return text(
      page(desks, args, {
        usual: 100,
        most: 500,
        // The stored kind "task" is shown as "desk", the word the other tools use. A node at the
        // top level has no parent to name, so that part is left out.
        line: ({ id, kind, status, title, parentId }) =>
          fields(id, kind === 'folder' ? 'folder' : 'desk', `[${status}] ${title}`, parentId && `in ${parentId}`),
      }),
    )
  },
})

/** The id is what the tools that change a widget ask for. */
function sectionOf(id: string, { title, kind, source, text: words }: ShownWidget): string {
  // The kind stands in for a missing title: a note w1 called "Plan" gives "## Plan (note) · w1",
  // and without the title "## note · w1".
  const head = title ? `## ${title} (${kind}) · ${id}` : `## ${kind} · ${id}`
  // The source gets a line of its own between heading and text, and no blank line is left when
  // there is none.
  return [head, ...(source ? [source] : []), words].join('\n')
}

const readDesk = readTool({
  name: 'ombrix_read_desk',
  title: 'Read a desk',
  description:
    "Read what is ON a desk: every work widget on its canvas as text — notes, sticky notes, tables, documents, stat cards and metrics, mind maps and diagrams, drawings, voice-note transcripts, and the rest. ombrix_list_desks gives you a desk's NAME; this gives you its contents. Start here when asked to help with a desk. Read-only.",
  input: {
    deskId: string('The desk id (from ombrix_list_desks or ombrix_search).'),
    limit: number('Max work widgets to read (default 50, max 200).'),
    offset,
  },
  required: ['deskId'],
  async run(args, deps) {
    const desk = deps.getNode(str(args.deskId))
    if (!desk) return toolError('No desk with that id.')
    const all = deps.listWidgetsByTask(desk.id)
    // An empty desk is an ordinary answer and not an error, since the id was right.
    if (!all.length) return text(`"${desk.title}" is an empty desk — nothing on the canvas yet.`)
    const from = num(args.offset, 0, 0, 100_000)
    const resolvers = deps.widgetResolvers()
    // Room is told the title's length before any section asks it for space, as the title is part
    // of the answer too.
    const room = new Room(desk.title.length)
    // A position in the whole list, not a count of sections shown: it starts at the offset, so it
    // can be handed back as the next one.
    let seen = from
    let skipped = 0
    for (const widget of all.slice(from, from + num(args.limit, 50, 1, 200))) {
      const shown = readWidget(widget, resolvers)
      // The break comes before seen moves on, so a widget that did not fit is the first one of the
      // next call. An unreadable widget takes no room but still moves seen. With five widgets, the
      // second unreadable and the fourth too long, this ends with seen 3, skipped 1 and two
      // sections kept, and the reply asks for offset=3.
      if (shown && !room.take(sectionOf(widget.id, shown), 2)) break
      if (!shown) skipped++
      seen++
      // Waiting here after each widget keeps a large desk from being turned into text in one
      // unbroken run.
      await giveWay()
    }
    const count = room.kept.length
    // Whether this one call covered the desk from first to last widget. Just then may the reply
    // say that nothing on it is readable; a later page without sections gets the usual heading
    // with a count of 0.
    const isWhole = from === 0 && seen >= all.length
    if (!count && isWhole)
      return text(`"${desk.title}" has ${all.length} ${plural(all.length, WIDGETS)}, none of which carry readable content yet.`)
    const parts = [`# ${desk.title}\n(desk ${desk.id} · ${count} of ${all.length} work widgets)`, ...room.kept]
    if (skipped) parts.push(`(${skipped} empty or layout-only ${plural(skipped, WIDGETS)} not shown.)`)
    // Offsets count from 0 and the shown range from 1, hence the + 1. An offset past the end
    // leaves seen at or above the length, so no further call is suggested.
    if (seen < all.length)
      parts.push(`(Showing work widgets ${from + 1}–${seen} of ${all.length}; call again with offset=${seen} for the rest.)`)
    return text(parts.join('\n\n'))
  },
})

const createDesk = creatingTool({
  name: 'ombrix_create_desk',
  title: 'Create a desk',
  description: 'Create a new desk (a focus workspace / canvas) at the top level.',
  input: { title: string('Desk title.'), description: string('What this desk is for (optional).') },
  required: ['title'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_desk needs a title.')
    const { id } = deps.createDesk(title, str(args.description))
    return written(id, `Created desk ${id}: ${title}`)
  },
})

const updateDesk = editingTool({
  name: 'ombrix_update_desk',
  title: 'Edit a desk',
  description: 'Rename a desk or change its description.',
  input: { deskId: string('The desk id.'), title: string(), description: string() },
  required: ['deskId'],
  run(args, deps) {
    const asked = requireDesk(deps, args.deskId, 'ombrix_update_desk')
    // requireDesk answers with either an error or a desk; testing for the key also tells
    // TypeScript that asked.desk exists further down.
    if ('error' in asked) return toolError(asked.error)
    const patch: { title?: string; description?: string } = {}
    if ('title' in args) patch.title = str(args.title)
    // An omitted title is undefined here and passes. The description has no such check, so it may
    // be emptied.
    if (patch.title === '') return toolError('title cannot be emptied.')
    if ('description' in args) patch.description = str(args.description)
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    const desk = deps.updateNode(asked.desk.id, patch)
    // The title in the reply comes from the updated desk, so it is right even when just the
    // description changed.
    return desk ? written(desk.id, `Updated desk ${desk.id}: ${desk.title}`) : toolError(REFUSED)
  },
})

const listTemplates = readTool({
  name: 'ombrix_list_templates',
  title: 'List templates',
  description: 'List saved desk templates. Read-only.',
  run(_args, deps) {
    const templates = deps.listTemplates().map(({ id, name, description }) => fields(id, name, description))
    return text(templates.join('\n') || 'No templates saved yet.')
  },
})

const createTemplate = creatingTool({
  name: 'ombrix_create_template',
  title: 'Save a desk as a template',
  description: 'Save a desk as a reusable template, so its arrangement can be used again.',
  input: { deskId: string('The desk to capture.'), name: string(), description: string() },
  required: ['deskId', 'name'],
  run(args, deps) {
    const asked = requireDesk(deps, args.deskId, 'ombrix_create_template')
    if ('error' in asked) return toolError(asked.error)
    const name = str(args.name)
    if (!name) return toolError('ombrix_create_template needs a name.')
    // An empty description is passed as undefined, so the template is saved without one and not
    // with an empty text.
    const { id } = deps.createTemplateFromTask(asked.desk.id, name, str(args.description) || undefined)
    return written(id, `Saved "${name}" as a template (${id}).`)
  },
})

const listProjects = readTool({
  name: 'ombrix_list_projects',
  title: 'List projects',
  description: 'List project plans with their task counts and dates — the Gantt view, as text. Read-only.',
  run(_args, deps) {
    const plans = deps.listProjectSummaries().map(({ id, title, taskCount, startMs, lastDayMs }) => {
      return fields(id, title, `${taskCount} ${plural(taskCount, 'task')}`, `${day(startMs)} → ${day(lastDayMs)}`)
    })
    // An empty list joins to an empty string, which is falsy, so the fallback needs no check of
    // its own. The templates above do the same.
    return text(plans.join('\n') || 'No project plans yet.')
  },
})

export const deskTools: readonly McpTool[] = [
  search,
  listDesks,
  readDesk,
  createDesk,
  updateDesk,
  listTemplates,
  createTemplate,
  listProjects,
]
