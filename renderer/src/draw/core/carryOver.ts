// What the hand changes in a drawing that somebody else has changed meanwhile, and what a step back does there.
import type { DrawDocV2, DrawLayer, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { findDrawObject, removeDrawObjects, walkDrawObjects, withUniqueIds } from '../../../../shared/draw/ops/tree.ts'
import type { HistoryEntry } from './state.ts'

const byId = <Item extends { id: string }>(items: readonly Item[]): Map<string, Item> => new Map(items.map((item) => [item.id, item]))

/** Only the fields that differ: a shape that one moves stays as another has coloured it. */
function carriedFields<Item extends object>(before: Item, after: Item, onto: Item): Item {
  if (before === after || after === onto) return onto
  if (before === onto) return after
  const [old, next] = [new Map(Object.entries(before)), new Map(Object.entries(after))]
  const made = new Map(Object.entries(onto))
  for (const key of new Set([...old.keys(), ...next.keys()])) {
    if (old.get(key) === next.get(key)) continue
    if (next.has(key)) made.set(key, next.get(key))
    else made.delete(key)
  }
  return Object.fromEntries(made) as Item
}

/** What is new stands below the same neighbour as in its own version. */
function withNew<Item extends { id: string }>(
  kept: readonly Item[],
  after: readonly Item[],
  isNew: (item: Item) => boolean,
): readonly Item[] {
  const there = new Set(kept.map(({ id }) => id))
  const below = new Map<string | null, Item[]>()
  let above: string | null = null
  for (const item of after.toReversed()) {
    if (!isNew(item)) above = there.has(item.id) ? item.id : above
    else if (below.has(above)) below.get(above)?.push(item)
    else below.set(above, [item])
  }
  const under = (id: string | null) => below.get(id)?.toReversed() ?? []
  return [...kept.flatMap((item) => [...under(item.id), item]), ...under(null)]
}

/** In a group each object by itself. */
function carriedObject(before: DrawNode, after: DrawNode, onto: DrawNode): DrawNode {
  const made = carriedFields(before, after, onto)
  if (made === onto || made === after || before.type !== 'group' || after.type !== 'group' || onto.type !== 'group') return made
  return { ...made, children: carriedObjects(before.children, after.children, onto.children) } as DrawNode
}

/** Of a group that goes, what somebody else has put into it stays. */
const addedTo = (was: DrawNode, object: DrawNode): readonly DrawNode[] =>
  was.type === 'group' && object.type === 'group' ? carriedObjects(was.children, [], object.children) : []

function carriedObjects(before: readonly DrawNode[], after: readonly DrawNode[], onto: readonly DrawNode[]): readonly DrawNode[] {
  const old = byId(before)
  const next = byId(after)
  const there = new Set(onto.map(({ id }) => id))
  const kept = onto.flatMap((object) => {
    const own = next.get(object.id)
    const was = old.get(object.id)
    if (!own) return was ? addedTo(was, object) : [object]
    return [was ? carriedObject(was, own, object) : own]
  })
  const made = withNew(kept, after, ({ id }) => !old.has(id) && !there.has(id))
  return made.length !== onto.length || made.some((object, at) => object !== onto[at]) ? made : onto
}

/** The same for a layer: without anything on it, it goes. */
function addedOn(was: DrawLayer, layer: DrawLayer): DrawLayer[] {
  const objects = was.kind === 'vector' && layer.kind === 'vector' ? carriedObjects(was.objects, [], layer.objects) : []
  return objects.length ? [{ ...layer, objects } as DrawLayer] : []
}

/** Brings what differs between `before` and `after` onto a third version; where both changed one thing, `after` holds. */
export function carryOver(before: DrawDocV2, after: DrawDocV2, onto: DrawDocV2): DrawDocV2 {
  if (before === after) return onto
  if (before === onto) return after
  const old = byId(before.layers)
  const next = byId(after.layers)
  const there = byId(onto.layers)
  const layers = onto.layers.flatMap((layer): DrawLayer[] => {
    const was = old.get(layer.id)
    const is = next.get(layer.id)
    if (!is) return was ? addedOn(was, layer) : [layer]
    if (is === was) return [layer]
    if (layer.kind !== 'vector' || is.kind !== 'vector' || was?.kind !== 'vector') return [is]
    return [{ ...carriedFields(was, is, layer), objects: carriedObjects(was.objects, is.objects, layer.objects) }]
  })
  const made: Record<string, unknown> = { ...onto, layers: withNew(layers, after.layers, ({ id }) => !old.has(id) && !there.has(id)) }
  for (const key of Object.keys(after) as (keyof DrawDocV2)[])
    if (key !== 'layers' && key !== 'assets' && after[key] !== before[key]) made[key] = after[key]
  made.assets = after.assets === before.assets ? onto.assets : { ...onto.assets, ...after.assets }
  return made as unknown as DrawDocV2
}

/** What somebody else has written or set in an object stays, also where the step puts it into a group, takes it out or takes it away. */
function withTheirs(before: DrawDocV2, step: DrawDocV2, onto: DrawDocV2): [before: DrawDocV2, step: DrawDocV2] {
  const changed = new Map<string, [was: DrawNode, now: DrawNode]>()
  const written = new Set<string>()
  for (const { node: now } of walkDrawObjects(onto)) {
    const was = now.type === 'group' ? undefined : findDrawObject(before, now.id)?.node
    if (!was || was === now || was.type !== now.type) continue
    changed.set(now.id, [was, now])
    if (was.type === 'text' && now.type === 'text' && was.text !== now.text && !findDrawObject(step, now.id)) written.add(now.id)
  }
  const take = (object: DrawNode): DrawNode => {
    const [was, now] = changed.get(object.id) ?? []
    return was && now && object.type === now.type ? carriedFields(was, now, object) : object
  }
  return [written.size ? removeDrawObjects(before, written) : before, changeObjects(step, new Set(changed.keys()), take)]
}

/** The same for a step of the history. A painted layer is one picture: where somebody else has painted on it too, the step leaves it alone. */
export function carryStep(shown: DrawDocV2, back: DrawDocV2, onto: DrawDocV2): DrawDocV2 {
  const [before, step] = withTheirs(shown, back, onto)
  const old = byId(before.layers)
  const painted = new Set(
    onto.layers.filter((layer) => layer.kind !== 'vector' && old.has(layer.id) && old.get(layer.id) !== layer).map(({ id }) => id),
  )
  const others = (doc: DrawDocV2) => (painted.size ? { ...doc, layers: doc.layers.filter(({ id }) => !painted.has(id)) } : doc)
  // What goes back to its place may stand in a group that somebody else has made of it.
  return withUniqueIds(carryOver(others(before), others(step), onto))
}

/** For steps of which the last is taken next: only that one, or a long history of a large drawing would hold up the hand. */
export function carryLast(steps: readonly HistoryEntry[], before: DrawDocV2, onto: DrawDocV2): readonly HistoryEntry[] {
  const [last, below] = [steps.at(-1), steps.at(-2)]
  if (!last) return steps
  const carried = { doc: carryStep(before, last.doc, onto), label: last.label }
  return [...steps.slice(0, -2), ...(below ? [{ beside: last.doc, ...below }] : []), carried]
}
/** The steps that are left once the last one was taken. */
export function withoutLast(steps: readonly HistoryEntry[]): readonly HistoryEntry[] {
  const left = steps.slice(0, -1)
  const [last, next] = [steps.at(-1), left.at(-1)]
  return last && next?.beside ? carryLast(left, next.beside, last.doc) : left
}
