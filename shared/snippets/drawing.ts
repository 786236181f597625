// A saved piece of a drawing holds loose objects; the studio edits drawings with artboards and layers. This goes both ways.
import type { DrawAssets } from '../draw/doc/assets.ts'
import { drawId } from '../draw/doc/ids.ts'
import { normalizeDrawDoc } from '../draw/doc/normalise.ts'
import type { DrawDocV2, DrawLayer, DrawNode, DrawSwatch } from '../draw/doc/types.ts'
import { Reach } from '../draw/geometry/boxes.ts'
import { factsOf } from '../draw/geometry/facts.ts'
import { rasterLayerFrame } from '../draw/ops/artboards.ts'
import { moveDrawObject } from '../draw/ops/transform.ts'
import { withUniqueIds } from '../draw/ops/tree.ts'
import { isObject } from '../records/common.ts'
import type { SnippetBody } from '../records/snippet.ts'

type DrawBody = Extract<SnippetBody, { kind: 'draw' }>
const SIZE = { w: 800, h: 600 }
const NEAR = 0.5

function boundsOf(objects: readonly DrawNode[]) {
  const reach = new Reach()
  for (const object of objects) {
    const box = object.type === 'opaque' ? undefined : factsOf(object).bounds
    if (box) reach.addBox(box)
  }
  return reach.box
}

export function drawDocFromSnippetBody(body: unknown): DrawDocV2 {
  const { objects, assets, swatches } = isObject(body) ? structuredClone(body) : {}
  const parts = {
    objects: Array.isArray(objects) ? objects : [],
    assets: isObject(assets) ? assets : {},
    swatches: Array.isArray(swatches) ? swatches : [],
  }
  const docOf = (box: object) =>
    normalizeDrawDoc({
      schemaVersion: 2,
      minWriterVersion: 2,
      artboards: [{ id: 'snippet', name: 'Snippet', background: { type: 'none' }, ...box }],
      activeArtboardId: 'snippet',
      layers: [
        {
          id: 'snippet-art',
          kind: 'vector',
          name: 'Snippet',
          visible: true,
          locked: false,
          opacity: 1,
          blend: 'normal',
          objects: parts.objects,
        },
      ],
      activeLayerId: 'snippet-art',
      assets: parts.assets,
      swatches: parts.swatches,
      guides: [],
      settings: {},
    })
  const doc = withUniqueIds(docOf({ x: 0, y: 0, ...SIZE }))
  const [layer] = doc.layers
  const box = layer?.kind === 'vector' ? boundsOf(layer.objects) : undefined
  if (!box) return doc
  const board = { x: Math.floor(box.x), y: Math.floor(box.y), w: Math.max(1, Math.ceil(box.w)), h: Math.max(1, Math.ceil(box.h)) }
  return { ...doc, artboards: doc.artboards.map((one) => ({ ...one, ...board })) }
}

const count = (number: number, one: string, others: string) => `${number} ${number === 1 ? one : others}`

/** All ids that are named anywhere in the objects: of pictures, and of colours. */
function namedIn(objects: readonly DrawNode[]): Set<string> {
  const named = new Set<string>()
  const visit = (value: unknown) => {
    if (Array.isArray(value)) value.forEach(visit)
    else if (isObject(value)) {
      if (typeof value.assetId === 'string') named.add(value.assetId)
      if (value.type === 'swatch' && typeof value.id === 'string') named.add(value.id)
      Object.values(value).forEach(visit)
    }
  }
  visit(objects)
  return named
}

const idsOf = (objects: readonly DrawNode[]): string[] =>
  objects.flatMap((object) => [object.id, ...(object.type === 'group' ? idsOf(object.children) : [])])
const countObjects = (objects: readonly unknown[]): number =>
  objects.reduce<number>((sum, object) => {
    const children = isObject(object) && object.type === 'group' && Array.isArray(object.children) ? object.children : []
    return sum + 1 + countObjects(children)
  }, 0)
/** Objects of the saved piece that the studio could not show, and that saving would lose. */
function countUnread(saved: DrawBody): number {
  const [layer] = drawDocFromSnippetBody(saved).layers
  const stored = Array.isArray(saved.objects) ? saved.objects : []
  return countObjects(stored) - countObjects(layer?.kind === 'vector' ? layer.objects : [])
}

export function drawSnippetBodyFromDoc(raw: unknown, saved?: DrawBody): { body: DrawBody; lost: string[] } {
  const { objects: _, assets: __, swatches: ___, ...carried } = saved ?? { kind: 'draw' as const }
  if (!isObject(raw) || !Array.isArray(raw.layers)) {
    const body: DrawBody = { ...carried, objects: saved?.objects ?? [], assets: saved?.assets ?? {}, swatches: saved?.swatches ?? [] }
    return { body, lost: ['The edited drawing could not be read, so the snippet is left as it was.'] }
  }
  const doc = normalizeDrawDoc(raw)
  const lost: string[] = []
  const taken = new Set(doc.layers.flatMap((layer) => (layer.kind === 'vector' && !layer.template ? idsOf(layer.objects) : [])))
  let given = 0
  const objectsOf = (layer: DrawLayer): DrawNode[] => {
    const name = `“${layer.name}”`
    if (layer.kind === 'raster') {
      if (!layer.assetId) return []
      if (!doc.assets[layer.assetId]) {
        lost.push(`Paint layer ${name} could not be read, so it is left out.`)
        return []
      }
      lost.push(`Paint layer ${name} is kept as a picture: a snippet holds objects, so it can't be painted on as a layer.`)
      const id = taken.has(layer.id) ? drawId('img') : layer.id
      taken.add(id)
      return [{ id, type: 'image', assetId: layer.assetId, ...rasterLayerFrame(doc, layer), ...(!layer.visible && { hidden: true }) }]
    }
    if (!layer.objects.length) return []
    if (layer.template) {
      lost.push(`Template layer ${name} is left out: a template is a tracing guide, not part of the art.`)
      return []
    }
    if (!layer.visible) lost.push(`Layer ${name} is hidden, so its objects are kept hidden.`)
    if (layer.opacity !== 1 || layer.blend !== 'normal')
      lost.push(`Layer ${name}'s opacity and blending are not kept: a snippet holds objects, not layers.`)
    return layer.objects.map((object) =>
      layer.visible || object.type === 'opaque' || object.hidden ? object : { ...object, hidden: true },
    )
  }
  const objects = doc.layers.flatMap((layer) => {
    const own = objectsOf(layer)
    if (own.length) given++
    return own
  })
  if (given > 1) lost.push(`The drawing's ${given} layers are flattened into one stack of objects, in the same order.`)
  const boards = doc.artboards.length - 1
  if (boards > 0)
    lost.push(`${count(boards, 'more artboard is', 'more artboards are')} not kept: a snippet has no artboards. The art on them is kept.`)
  if (doc.artboards.some(({ background }) => background.type !== 'none'))
    lost.push('The artboard background is not kept: a snippet has no page of its own.')
  const box = boundsOf(objects)
  const away = (at: number | undefined) => (at !== undefined && Number.isFinite(at) && Math.abs(at) > NEAR ? -at : 0)
  const placed = objects.map((object) => moveDrawObject(object, away(box?.x), away(box?.y)))
  const named = namedIn(placed)
  const swatches = doc.swatches.filter(({ id }) => named.has(id))
  const unused = doc.swatches.length - swatches.length
  if (unused)
    lost.push(
      `${count(unused, 'swatch', 'swatches')} no object uses ${unused === 1 ? 'is' : 'are'} not kept: a snippet keeps the swatches its objects use.`,
    )
  const unread = saved ? countUnread(saved) : 0
  if (unread > 0)
    lost.push(
      `${count(unread, 'object', 'objects')} in the saved snippet could not be read (damaged data, or a picture with no image) and ${unread === 1 ? 'is' : 'are'} not kept.`,
    )
  const assets: DrawAssets = Object.fromEntries(Object.entries(doc.assets).filter(([id]) => named.has(id)))
  const body: DrawBody = {
    ...carried,
    kind: 'draw',
    objects: [...placed],
    assets: { ...assets },
    swatches: [...(swatches as readonly DrawSwatch[])],
  }
  return { body, lost }
}
