// What the hand changes in a drawing that somebody else has changed meanwhile.
import type { DrawDocV2, DrawLayer, DrawNode } from '../../../../shared/draw/doc/types.ts'

const byId = <Item extends { id: string }>(items: readonly Item[]): Map<string, Item> => new Map(items.map((item) => [item.id, item]))

function carriedObjects(before: readonly DrawNode[], after: readonly DrawNode[], onto: readonly DrawNode[]): readonly DrawNode[] {
  const old = byId(before)
  const next = byId(after)
  const there = new Set(onto.map(({ id }) => id))
  const kept = onto.flatMap((object) => {
    const own = next.get(object.id)
    if (!own) return old.has(object.id) ? [] : [object]
    return [own === old.get(object.id) ? object : own]
  })
  const added = after.filter(({ id }) => !old.has(id) && !there.has(id))
  return added.length || kept.some((object, at) => object !== onto[at]) || kept.length !== onto.length ? [...kept, ...added] : onto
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
    if (!is) return was ? [] : [layer]
    if (is === was) return [layer]
    if (layer.kind !== 'vector' || is.kind !== 'vector' || was?.kind !== 'vector') return [is]
    return [{ ...is, objects: carriedObjects(was.objects, is.objects, layer.objects) }]
  })
  const made: Record<string, unknown> = { ...onto, layers: [...layers, ...after.layers.filter(({ id }) => !old.has(id) && !there.has(id))] }
  for (const key of Object.keys(after) as (keyof DrawDocV2)[])
    if (key !== 'layers' && key !== 'assets' && after[key] !== before[key]) made[key] = after[key]
  made.assets = after.assets === before.assets ? onto.assets : { ...onto.assets, ...after.assets }
  return made as unknown as DrawDocV2
}
