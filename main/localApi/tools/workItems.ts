// The tasks of Focus.
import { canonicalIntentClass, INTENT_CLASSES } from '../../../shared/workItems/intents.ts'
import { ACTIVE_WORK_ITEM_STATES, isWorkItemState, WORK_ITEM_STATES } from '../../../shared/workItems/states.ts'
import type { WorkspaceDeps } from '../deps/index.ts'
import { parseIsoMs, str } from '../mcp/arguments.ts'
import { REFUSED, resolveDesk } from '../mcp/checks.ts'
import { creatingTool, editingTool, number, offset, readTool, string } from '../mcp/defineTool.ts'
import { page, text, toolError, written } from '../mcp/results.ts'
import { iso, workItemDetail, workItemLine } from '../mcp/texts.ts'
import type { Arguments, McpTool } from '../mcp/types.ts'

/**
 * Builds the tools that list, read, create, edit, snooze and change the state of work items. Input
 * passes through shared checks for state, intent, ISO time and desk before a write, and each
 * failure is answered with a toolError that says what to pass instead. State, intent and the other
 * fields are written through separate store calls, which is why an edit may take two of them. The
 * lists of intents and states are joined once here and reused in the tool descriptions and the
 * error texts, so both follow the shared constants.
 */
const INTENTS = INTENT_CLASSES.join(', ')
const STATES = WORK_ITEM_STATES.join(', ')
const NO_ITEM = 'No work item with that id.'
const unknownIntent = (intent: string) => `Unknown intent "${intent}". Use one of ${INTENTS}.`

/**
 * The words "all" and "active" stand for groups; anything else has to equal the item's state
 * exactly. A word that is no state matches nothing and gives an empty list, not an error.
 */
function isAsked(asked: string, state: string): boolean {
  if (asked === 'all') return true
  return asked === 'active' ? ACTIVE_WORK_ITEM_STATES.some((one) => one === state) : state === asked
}

const listItems = readTool({
  name: 'ombrix_list_work_items',
  title: 'List work items',
  description: `List tasks in Focus (to-dos, reviews, decisions, replies, meetings-to-book…), including tasks filed on desks. Filter by state (${STATES}) or intent (${INTENTS}). Default: active items only. Read-only.`,
  input: {
    state: string('Exact work item state, or "active" (default) or "all".'),
    intent: string('Intent class filter, e.g. to_do, to_review, to_decide.'),
    deskId: string('Only items living on this desk.'),
    limit: number('Max rows (default 50, max 300).'),
    offset,
  },
  run(args, deps) {
    const state = str(args.state) || 'active'
    const intent = canonicalIntentClass(str(args.intent))
    const deskId = str(args.deskId)
    // An item without a state is treated as open. Each later filter is switched off by an empty
    // value, so leaving out intent and deskId narrows nothing. Intents go through
    // canonicalIntentClass on both sides and are thus compared in one form.
    const items = deps
      .listWorkItems()
      .filter(({ workItemState }) => isAsked(state, workItemState ?? 'open'))
      .filter((item) => !intent || canonicalIntentClass(item.intentClass) === intent)
      .filter(({ parentId }) => !deskId || parentId === deskId)
    if (!items.length) return text('No work items match — an honest zero.')
    // args is handed on whole because limit and offset are not read in this method; 50 and 300 are
    // the usual and the greatest number of rows named in the description.
    return text(page(items, args, { usual: 50, most: 300, line: workItemLine }))
  },
})

const getItem = readTool({
  name: 'ombrix_get_work_item',
  title: 'Read a work item',
  description: 'Read one work item in full (title, state, intent, due, tags, source, notes). Read-only.',
  input: { id: string('The work item id.') },
  required: ['id'],
  run(args, deps) {
    const item = deps.getWorkItem(str(args.id))
    return item ? text(workItemDetail(item)) : toolError(NO_ITEM)
  },
})

const createItem = creatingTool({
  name: 'ombrix_create_work_item',
  title: 'Create a work item',
  description: `Create a task in Focus (a work item). It is born as AI-suggested (origin "ai") so the person can see where it came from. intent is one of ${INTENTS} (default to_do).`,
  input: {
    title: string('Short imperative title.'),
    notes: string('Longer detail (optional).'),
    intent: string('Intent class (default to_do).'),
    dueAt: string('ISO-8601 due time (optional).'),
    urgency: string('Free-form urgency label, e.g. high (optional).'),
    tags: string('Comma-separated tags (optional).'),
    deskId: string('Desk to file it on (optional).'),
    sourceUrl: string('Link back to where this came from (optional).'),
  },
  required: ['title'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_work_item needs a title.')
    const intent = str(args.intent)
    // An intent that was given but is unknown is an error, while a missing one passes and becomes
    // to_do further down. Without this check a misspelt intent would silently turn into to_do.
    if (intent && !canonicalIntentClass(intent)) return toolError(unknownIntent(intent))
    const dueAt = str(args.dueAt)
    // Parsing serves as a check here; the item receives the text as it was passed, not the parsed
    // milliseconds.
    if (dueAt && parseIsoMs(dueAt) === null) return toolError('dueAt must be ISO-8601.')
    // The desk is optional for this tool, so what resolveDesk gives without an error is used
    // directly as the parent.
    const desk = resolveDesk(deps, args.deskId)
    if ('error' in desk) return toolError(desk.error)
    // Empty optional texts become undefined for notes and null for the others, so no empty strings
    // are handed over. The origin is fixed and cannot be set through the arguments.
    const item = deps.createWorkItem({
      title,
      notes: str(args.notes) || undefined,
      parentId: desk.id,
      intentClass: canonicalIntentClass(intent) ?? 'to_do',
      dueAt: dueAt || null,
      wiUrgency: str(args.urgency) || null,
      tags: str(args.tags) || null,
      sourceUrl: str(args.sourceUrl) || null,
      wiOrigin: 'ai',
    })
    return written(item.id, `Created work item ${item.id}: ${workItemLine(item)}`)
  },
})

const setState = editingTool({
  name: 'ombrix_set_work_item_state',
  title: 'Change work item state',
  description: `Move a work item to a new state (${STATES}). Terminal states (completed, dismissed, …) close it; any state can be re-opened in the app.`,
  input: { id: string('The work item id.'), state: string('The new state.') },
  required: ['id', 'state'],
  run(args, deps) {
    const id = str(args.id)
    if (!id) return toolError('ombrix_set_work_item_state needs an id.')
    const state = str(args.state)
    if (!isWorkItemState(state)) return toolError(`Unknown state "${state}". Use one of ${STATES}.`)
    // Asked separately so that an unknown id and a refusal by the store get different answers.
    if (!deps.getWorkItem(id)) return toolError(NO_ITEM)
    if (!deps.setWorkItemState(id, state)) return toolError('The state change was refused by the store.')
    // Read again after the change, because the line has to show the new state. If the item cannot
    // be read any more, the answer falls back to the id and the state asked for.
    const item = deps.getWorkItem(id)
    return written(id, item ? `Updated: ${workItemLine(item)}` : `Updated ${id} → ${state}`)
  },
})

const snoozeItem = editingTool({
  name: 'ombrix_snooze_work_item',
  title: 'Snooze a work item',
  description:
    'Put a work item out of sight until a time. It is not closed and not deleted — it simply stops asking for attention until then. Pass no "until" to un-snooze it.',
  input: { id: string(), until: string('ISO-8601. Omit to wake it now.') },
  required: ['id'],
  run(args, deps) {
    const item = deps.getWorkItem(str(args.id))
    if (!item) return toolError(NO_ITEM)
    const until = parseIsoMs(args.until)
    // parseIsoMs gives null both for a missing time and for one it cannot read, and null means
    // waking the item. The raw text tells them apart: "tomorrow" is refused here, while an omitted
    // until goes on. Without this line a mistyped time would wake the item.
    if (until === null && str(args.until)) return toolError('until must be ISO-8601, or omitted to wake it now.')
    deps.snoozeWorkItem(item.id, until)
    const said = until === null ? `Woke "${item.title}" — it is back in the queue.` : `Snoozed "${item.title}" until ${iso(until)}.`
    return written(item.id, said)
  },
})

/**
 * Taken from the signature of the store call, so a change of its fields shows up here as a type
 * error.
 */
type ItemPatch = Parameters<WorkspaceDeps['updateWorkItemFields']>[1]

/**
 * Turns the arguments into a patch holding just the fields that were passed. The intent is
 * returned beside the patch because reclassifyWorkItem writes it, not updateWorkItemFields. The
 * first problem ends the reading, and nothing has been written by then.
 */
function readPatch(args: Arguments, deps: WorkspaceDeps): { patch: ItemPatch; intent: string | null } | { error: string } {
  const patch: ItemPatch = {}
  if ('title' in args) patch.title = str(args.title)
  // An omitted title leaves undefined, which passes; a title that was passed but is empty is
  // stopped.
  if (patch.title === '') return { error: 'title cannot be emptied — a work item needs a name.' }
  if ('notes' in args) patch.notes = str(args.notes)
  // Passing an empty text clears a field: urgency, tags and due date become null, whereas notes
  // become an empty text.
  if ('urgency' in args) patch.wiUrgency = str(args.urgency) || null
  if ('tags' in args) patch.tags = str(args.tags) || null
  if ('dueAt' in args) patch.dueAt = str(args.dueAt) || null
  // A cleared due date is null by now and skips the parsing, so just a text that is really there
  // gets checked.
  if (patch.dueAt && parseIsoMs(patch.dueAt) === null) return { error: 'dueAt must be ISO-8601, or "" to clear it.' }
  const intent = 'intent' in args ? canonicalIntentClass(str(args.intent)) : null
  if ('intent' in args && !intent) return { error: unknownIntent(str(args.intent)) }
  if ('deskId' in args) {
    const desk = resolveDesk(deps, args.deskId)
    if ('error' in desk) return desk
    patch.parentId = desk.id
  }
  // An intent by itself counts as a change although the patch is then empty.
  if (!Object.keys(patch).length && !intent) return { error: 'Nothing to change — pass at least one field.' }
  return { patch, intent }
}

const updateItem = editingTool({
  name: 'ombrix_update_work_item',
  title: 'Edit a work item',
  description:
    "Change a work item's fields: title, notes, due date, urgency, tags, intent or which desk it sits on. Only the fields you pass are touched; anything you omit keeps its current value. Use ombrix_set_work_item_state to open or close it.",
  input: {
    id: string('The work item id.'),
    title: string(),
    notes: string(),
    dueAt: string('ISO-8601, or "" to clear it.'),
    urgency: string(),
    tags: string('Comma-separated.'),
    intent: string(`One of ${INTENTS}.`),
    deskId: string('Move it to this desk.'),
  },
  required: ['id'],
  run(args, deps) {
    const item = deps.getWorkItem(str(args.id))
    if (!item) return toolError(NO_ITEM)
    const read = readPatch(args, deps)
    if ('error' in read) return toolError(read.error)
    const { patch, intent } = read
    // With an intent alone there are no fields to write, so the store call is skipped and the item
    // as read stands in for its result.
    const updated = Object.keys(patch).length ? deps.updateWorkItemFields(item.id, patch) : item
    if (!updated) return toolError(REFUSED)
    // Reached after the fields have been written, so a refusal of those fields leaves the intent
    // as it was. Without an intent the call is skipped and the updated item is shown.
    const shown = (intent && deps.reclassifyWorkItem(item.id, intent)) || updated
    return written(item.id, `Updated: ${workItemLine(shown)}`)
  },
})

export const workItemTools: readonly McpTool[] = [listItems, getItem, createItem, setState, snoozeItem, updateItem]
