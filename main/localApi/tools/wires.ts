// The wires between the widgets of a desk.
import { WIRE_TYPES, type Widget, type WidgetLink } from '../../../shared/records/widget.ts'
import { bool, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE, REFUSED, requireDesk } from '../mcp/checks.ts'
import { boolean, creatingTool, editingTool, readTool, string } from '../mcp/defineTool.ts'
import { text, toolError, written } from '../mcp/results.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Builds three tools that list, create and edit the wires between widgets of one desk. A wire is a
 * stored link with a source, a target, a type, an optional verb and an enabled flag. Creating and
 * editing both refuse to leave a wire live when its target is of a kind that leads out of the
 * machine, and they check this before writing. The small helpers above the tools word the answers,
 * so that a wire reads alike wherever it is mentioned.
 */
const called = ({ title, kind }: Widget) => title || kind
/**
 * A transform with a verb reads as transform: "extract the action items"; without one, just the
 * type is shown. It asks for two fields alone, so createWire can use it on values that are not a
 * stored link.
 */
const withVerb = ({ type, verb }: Pick<WidgetLink, 'type' | 'verb'>) => (verb ? `${type}: "${verb}"` : type)
/** What is written into these leaves the computer: it is sent, or opened as an address. */
const LEADS_OUT = ['webhook', 'webview', 'file', 'image', 'video']
const leadsOut = (target: Widget | null) => target !== null && LEADS_OUT.includes(target.kind)
const outwards = (target: Widget) =>
  `A live wire into "${called(target)}" would send what it carries out of this machine. Switch it on in Ombrix if you want that.`
const stateOf = ({ enabled }: WidgetLink) => (enabled ? ' · live' : ' · off')

const listWires = readTool({
  name: 'ombrix_list_wires',
  title: 'List wires on a desk',
  description:
    'The wires on a desk: what feeds what, of which kind, and whether a reactive one is live. Read this before wiring anything new, so you are adding to the arrangement rather than duplicating it. Read-only.',
  input: { deskId: string() },
  required: ['deskId'],
  run(args, deps) {
    const asked = requireDesk(deps, args.deskId, 'ombrix_list_wires')
    if ('error' in asked) return toolError(asked.error)
    // A wire whose widget is not found is still listed with the id it points at, so the rest of
    // the desk can be read and the wire can be edited by its id.
    const end = (id: string) => {
      const widget = deps.getWidget(id)
      return widget ? `${called(widget)} (${id})` : `(missing work widget ${id})`
    }
    const lines = deps.listLinksByTask(asked.desk.id).map((wire) => {
      // A context wire is passive, so on or off is not shown for it.
      const state = wire.type === 'context' ? '' : stateOf(wire)
      const error = wire.lastError ? ` · last error: ${wire.lastError}` : ''
      return `${wire.id} · ${end(wire.sourceWidgetId)} → ${end(wire.targetWidgetId)} · ${withVerb(wire)}${state}${error}`
    })
    return text(lines.join('\n') || 'Nothing on this desk is wired together yet.')
  },
})

const createWire = creatingTool({
  name: 'ombrix_create_wire',
  title: 'Wire two work widgets together',
  description:
    'Connect one work widget on a desk to another — this is how a desk becomes more than a pile of tiles. Three kinds: "context" (passive: the target\'s AI also reads the source), "transform" (reactive: when the source changes, the verb is applied and written into the target — e.g. verb "extract the action items"), and "mirror" (the target copies the source). A desk agent is wired like anything else: put its inputs on the source side. Both work widgets must be on the same desk.',
  input: {
    sourceWidgetId: string('The work widget the wire comes FROM.'),
    targetWidgetId: string('The work widget it goes TO.'),
    type: string('context (default) | transform | mirror'),
    verb: string('For a transform wire: what to do, e.g. "summarise in three bullets".'),
    enabled: boolean('Reactive wires only. Default false — created switched off so you can look before it fires.'),
  },
  required: ['sourceWidgetId', 'targetWidgetId'],
  run(args, deps) {
    const source = deps.getWidget(str(args.sourceWidgetId))
    if (!source) return toolError('No work widget with that sourceWidgetId.')
    const target = deps.getWidget(str(args.targetWidgetId))
    if (!target) return toolError('No work widget with that targetWidgetId.')
    if (source.id === target.id) return toolError('A work widget cannot be wired to itself.')
    // From here on source.taskId stands for the desk of both ends; the search for duplicates and
    // createLink rely on that.
    if (source.taskId !== target.taskId) return toolError('Both work widgets must be on the same desk.')
    const asked = str(args.type) || 'context'
    // Unlike includes, find hands back the matching entry with its narrow type, which createLink
    // can take. An unknown word gives undefined and ends in the error below.
    const type = WIRE_TYPES.find((known) => known === asked)
    if (!type) return toolError(`Unknown wire type "${asked}". Use context, transform or mirror.`)
    const verb = str(args.verb)
    // Required even for a wire that is created switched off.
    if (type === 'transform' && !verb) return toolError('A transform wire needs a "verb" — what it should do when the source changes.')
    // Direction counts and type does not: an existing context wire from A to B blocks a mirror
    // from A to B, while a wire from B to A is still allowed.
    const isWired = deps
      .listLinksByTask(source.taskId)
      .some(({ sourceWidgetId, targetWidgetId }) => sourceWidgetId === source.id && targetWidgetId === target.id)
    if (isWired) return toolError('Those two are already wired in that direction.')
    const enabled = bool(args.enabled, false)
    // Must come before createLink, or a refused call would leave a wire behind. The type is not
    // looked at, so a context wire asked for as enabled is refused here too.
    if (enabled && leadsOut(target)) return toolError(outwards(target))
    const wire = deps.createLink(source.id, target.id, source.taskId, type)
    if (!wire) return toolError('The store refused that wire.')
    // createLink takes neither verb nor flag, so a second call writes them. It is skipped just for
    // a context wire without a verb whose target stays on the machine. For a target that leads
    // out, enabled is false by now, and writing it states outright that the wire is off.
    if (verb || type !== 'context' || leadsOut(target)) deps.updateLink(wire.id, { verb, enabled })
    const live = enabled ? ' It is live.' : ' It is switched off — enable it when you are happy with it.'
    return written(wire.id, `Wired ${called(source)} → ${called(target)} (${withVerb({ type, verb })}).${type === 'context' ? '' : live}`)
  },
})

const updateWire = editingTool({
  name: 'ombrix_update_wire',
  title: 'Edit a wire',
  description: 'Change a wire: its instruction, or whether it is live.',
  input: {
    deskId: string('The desk the wire is on.'),
    id: string('The wire id (from ombrix_list_wires).'),
    verb: string(),
    enabled: boolean(),
  },
  required: ['deskId', 'id'],
  run(args, deps) {
    const asked = requireDesk(deps, args.deskId, 'ombrix_update_wire')
    if ('error' in asked) return toolError(asked.error)
    const id = str(args.id)
    // The search covers the named desk alone, so the id of a wire on another desk is answered as
    // not found.
    const wire = deps.listLinksByTask(asked.desk.id).find((one) => one.id === id)
    if (!wire) return toolError('No wire with that id on that desk.')
    const patch: { verb?: string; enabled?: boolean } = {}
    if ('verb' in args) patch.verb = str(args.verb)
    if ('enabled' in args) patch.enabled = bool(args.enabled, false)
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    const target = deps.getWidget(wire.targetWidgetId)
    // The state the wire would have after the edit. With ?? an explicit false wins over a stored
    // true. A live wire into a webhook therefore refuses a change of verb alone, but accepts the
    // same change when enabled: false comes with it.
    const isLive = patch.enabled ?? wire.enabled
    if (target && isLive && leadsOut(target)) return toolError(outwards(target))
    // Looks at the verb as it would be after the edit: { enabled: true, verb: "" } is refused even
    // if the stored wire has a verb, since the empty one would replace it. The check runs when
    // this call switches the wire on.
    if (patch.enabled && wire.type === 'transform' && !(patch.verb ?? wire.verb))
      return toolError('This transform wire has no instruction yet — give it a verb before switching it on.')
    const changed = deps.updateLink(id, patch)
    // The answer is worded from the link that updateLink returned, so it shows the stored verb and
    // state even where the call passed just one of them.
    return changed ? written(id, `Updated the wire (${withVerb(changed)}, ${changed.enabled ? 'live' : 'off'}).`) : toolError(REFUSED)
  },
})

export const wireTools: readonly McpTool[] = [listWires, createWire, updateWire]
