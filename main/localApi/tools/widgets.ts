// What stands on a desk.

import type { WidgetPatch } from '../../../shared/records/widget.ts'
import { toHttpUrl } from '../../../shared/webAddress/toHttpUrl.ts'
import { appendToWidgetText } from '../../../shared/widgetContent/text.ts'
import { asNumber, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE, REFUSED, requireDesk } from '../mcp/checks.ts'
import { creatingTool, editingTool, number, string } from '../mcp/defineTool.ts'
import { toolError, written } from '../mcp/results.ts'
import type { Arguments, McpTool } from '../mcp/types.ts'

/**
 * Builds two tools, one that puts a widget on a desk and one that edits a widget already there.
 * Each run checks its arguments first and calls the store through deps last, so a call turned down
 * by one of these checks has written nothing. Problems come back as toolError values for the
 * caller to read, and a success names the id of the widget. Nothing is remembered between calls;
 * the two tools share the address check and the list of geometry keys.
 */
const CREATABLE = ['note', 'sticky', 'markdown', 'webview', 'agent']
/**
 * Differs from CREATABLE at both ends: a card's text can be edited though no card is made here,
 * and an agent can be made though its content cannot be replaced, because that content is stored
 * as JSON and not as plain text.
 */
const WRITABLE = ['note', 'sticky', 'markdown', 'webview', 'card']
const GEOMETRY = ['x', 'y', 'width', 'height'] as const
const LEAST_SIZE = 40
const NO_ADDRESS = 'A webview needs an http:// or https:// URL as its content.'

/**
 * The pattern demands a written scheme and no whitespace, so "example.com" fails before toHttpUrl
 * is asked; toHttpUrl then has to accept the address as well.
 */
const isWebAddress = (text: string) => /^https?:\/\/\S+$/i.test(text) && toHttpUrl(text) !== null

const createWidget = creatingTool({
  name: 'ombrix_create_widget',
  title: 'Add a note to a desk',
  description:
    'Put something on a desk: a note, sticky note, markdown block, a BROWSER WINDOW loaded with a URL (kind "webview", content is the http(s) address), or a DESK AGENT (kind "agent", content is its standing instruction — wire inputs into it with ombrix_create_wire). Pass x/y/width/height to place it, or omit them and it lands at the default spot — several work widgets created without positions will overlap.',
  input: {
    deskId: string('The desk to put it on.'),
    kind: string('note (default) | sticky | markdown | webview | agent'),
    title: string('Work widget title (optional).'),
    content: string('The text — for a webview the http(s) URL, for an agent its standing instruction.'),
    x: number('Canvas position. Omit and it lands at the default spot.'),
    y: number(),
    width: number(),
    height: number(),
  },
  required: ['deskId', 'content'],
  run(args, deps) {
    const asked = requireDesk(deps, args.deskId, 'ombrix_create_widget')
    if ('error' in asked) return toolError(asked.error)
    // Content that is not a string counts as missing, and so does one of spaces alone; both end in
    // the error below.
    const content = typeof args.content === 'string' ? args.content.trim() : ''
    if (!content) return toolError('ombrix_create_widget needs content.')
    const kind = str(args.kind) || 'note'
    if (!CREATABLE.includes(kind)) return toolError(`Unknown work widget kind "${kind}". Use note, sticky, markdown, webview or agent.`)
    if (kind === 'webview' && !isWebAddress(content)) return toolError(NO_ADDRESS)
    // The inner pair of brackets survives flatMap's flattening as one [key, value] entry. Keys
    // without a number are left out altogether: { x: 10, width: 300 } gives just those two, and
    // the store gets no y or height.
    const place = Object.fromEntries(GEOMETRY.flatMap((key) => (typeof args[key] === 'number' ? [[key, args[key]]] : [])))
    // An agent's text is wrapped, so "watch the inbox" is stored as {"instruction":"watch the
    // inbox"}. The other kinds store the trimmed text itself.
    const { id } = deps.createWidget({
      taskId: asked.desk.id,
      kind,
      title: str(args.title),
      content: kind === 'agent' ? JSON.stringify({ instruction: content }) : content,
      ...place,
    })
    // Kinds without an entry here fall back to their own name, so a sticky is reported as "Added a
    // sticky to the desk".
    const what = { webview: `browser window on ${content}`, agent: 'desk agent' }[kind] ?? kind
    return written(id, `Added a ${what} to the desk: ${id}`)
  },
})

/**
 * Stops at the first bad key and returns an error in place of a partial result. Callers tell the
 * two shapes apart with 'error' in the result.
 */
function readGeometry(args: Arguments): { place: Partial<Record<(typeof GEOMETRY)[number], number>> } | { error: string } {
  const place: Partial<Record<(typeof GEOMETRY)[number], number>> = {}
  for (const key of GEOMETRY) {
    if (!(key in args)) continue
    const value = asNumber(args[key])
    if (value === null) return { error: `${key} must be a number.` }
    const isSize = key === 'width' || key === 'height'
    // The limit is compared before rounding: 39.6 is refused although it would round to 40, while
    // 40.4 passes and is stored as 40. Positions have no limit, so x and y may be negative.
    if (isSize && value < LEAST_SIZE) return { error: `${key} must be at least ${LEAST_SIZE} — smaller than that is unusable.` }
    place[key] = Math.round(value)
  }
  return { place }
}

const updateWidget = editingTool({
  name: 'ombrix_update_widget',
  title: 'Edit a work widget',
  description:
    'Change what a work widget on a desk says: its title and/or its content. For a note, sticky or markdown work widget the content is its text; for a webview it is the URL. Most work widgets are work widget files that can sit on several desks: a title or content edit here reaches every copy and the file in Files (a move or resize is this desk only). Nothing on this surface removes a work widget from a desk or deletes one; the person does that in the app, where the × asks "Remove from this desk" or "Delete work widget".',
  input: {
    id: string('The work widget id (from ombrix_read_desk).'),
    title: string(),
    content: string(),
    x: number('Move it on the canvas.'),
    y: number(),
    width: number('Resize it.'),
    height: number(),
  },
  required: ['id'],
  run(args, deps) {
    const widget = deps.getWidget(str(args.id))
    if (!widget) return toolError('No work widget with that id.')
    const { id, kind } = widget
    // Concerns content alone. Widgets of other kinds can still be renamed, moved and resized
    // through this tool.
    if ('content' in args && !WRITABLE.includes(kind))
      return toolError(
        `A ${kind} work widget's content is a pointer at something else, not text — changing it here would silently swap what the work widget shows. Edit the thing it points at instead.`,
      )
    const geometry = readGeometry(args)
    if ('error' in geometry) return toolError(geometry.error)
    const patch: WidgetPatch = { ...geometry.place }
    // Testing for the key and not for a truthy value lets an empty title count as a change.
    if ('title' in args) patch.title = str(args.title)
    if ('content' in args) {
      // A null content becomes an empty text here, not the word "null". For a webview that empty
      // text then fails the address check.
      const content = String(args.content ?? '')
      if (kind === 'webview' && !isWebAddress(content.trim())) return toolError(NO_ADDRESS)
      // A card keeps its title and colour beside its text.
      patch.content = kind === 'webview' ? content.trim() : (appendToWidgetText(kind, widget.content, content, 'replace') ?? content)
    }
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    return deps.updateWidget(id, patch) ? written(id, `Updated the ${kind} work widget ${id}.`) : toolError(REFUSED)
  },
})

export const widgetTools: readonly McpTool[] = [createWidget, updateWidget]
