// Where pasted and dropped objects come to lie.
import type { DrawArtboard, DrawBox, DrawDocV2, DrawNode, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { invertMatrix } from '../../../../shared/draw/geometry/matrix.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import { isClipMaskPlace, pickedPlaces } from '../../../../shared/draw/ops/selection.ts'
import { moveDrawObject, transformDrawObject } from '../../../../shared/draw/ops/transform.ts'
import { copyWithFreshIds, parentsMatrix, placeContainer, updateContainerObjects } from '../../../../shared/draw/ops/tree.ts'
import type { DrawEditor } from '../core/editor.ts'
import { boundsOfNodes, type DrawParts, mergeDrawingAssets } from './payload.ts'

export type PasteMode = 'paste' | 'inPlace' | 'front' | 'back' | 'allArtboards'
/** Merged into the drawing only when it is put there: reading took its time, and the drawing may have changed. */
export interface PreparedPaste extends DrawParts {
  /** Where it was copied from. */
  origin?: { bounds: DrawBox; artboard: DrawBox }
  note?: string
}
export type Inserted = { doc: DrawDocV2; ids: string[] } | { error: string }

const move = (nodes: readonly DrawNode[], dx: number, dy: number): DrawNode[] => nodes.map((node) => moveDrawObject(node, dx, dy))
export function centredAt(nodes: readonly DrawNode[], { x, y }: DrawPoint): DrawNode[] {
  const { h, w, x: left, y: top } = boundsOfNodes(nodes)
  return move(nodes, Math.round(x - w / 2 - left), Math.round(y - h / 2 - top))
}

const STEP = 20
const MOST_STEPS = 30
/** In the middle of what is seen, and aside from what was pasted there before. */
export function intoView(editor: DrawEditor, nodes: readonly DrawNode[]): DrawNode[] {
  const doc = editor.doc()
  const { h, w, x, y } = editor.viewport.visibleRect() ?? activeArtboard(doc)
  const middle = { x: x + w / 2, y: y + h / 2 }
  const corner = ({ bounds }: { bounds: DrawBox | undefined }) => bounds && `${Math.round(bounds.x)} ${Math.round(bounds.y)}`
  const taken = new Set(
    doc.layers.flatMap((layer) => (layer.kind === 'vector' ? layer.objects.map((object) => corner(factsOf(object))) : [])),
  )
  let placed = centredAt(nodes, middle)
  for (let step = 1; step < MOST_STEPS && placed[0] && taken.has(corner(factsOf(placed[0]))); step++)
    placed = centredAt(nodes, { x: middle.x + step * STEP, y: middle.y + step * STEP })
  return placed
}

function besideSelection(editor: DrawEditor, doc: DrawDocV2, nodes: readonly DrawNode[], isFront: boolean): DrawDocV2 | undefined {
  const places = pickedPlaces(doc, editor.get().selection)
  const place = isFront ? places.at(-1) : places[0]
  const back = place && invertMatrix(parentsMatrix(place.parents))
  if (!place || !back) return undefined
  // Above the mask of a group it would become the mask.
  const index = place.index + (isFront && !isClipMaskPlace(place) ? 1 : 0)
  const inside = nodes.map((node) => transformDrawObject(node, back))
  return updateContainerObjects(doc, placeContainer(place), (objects) => objects.toSpliced(index, 0, ...inside))
}

function atBottom(doc: DrawDocV2, nodes: readonly DrawNode[]): DrawDocV2 {
  const layer = doc.layers.find(({ id }) => id === doc.activeLayerId)
  if (layer?.kind !== 'vector' || layer.locked) return atTop(doc, nodes)
  return { ...doc, layers: doc.layers.map((one) => (one === layer ? { ...layer, objects: [...nodes, ...layer.objects] } : one)) }
}
export const atTop = (doc: DrawDocV2, nodes: readonly DrawNode[]): DrawDocV2 =>
  nodes.reduce((all, node) => addObjectToLayer(all, node), doc)

export function hiddenLayerError(doc: DrawDocV2): string | undefined {
  const layer = doc.layers.find(({ id }) => id === doc.activeLayerId)
  return layer?.kind === 'vector' && !layer.visible ? `Can't paste into "${layer.name}": the layer is hidden.` : undefined
}

export function pasteDrawingNodes(editor: DrawEditor, prepared: PreparedPaste, mode: PasteMode): Inserted {
  const { doc, nodes } = mergeDrawingAssets(editor.doc(), prepared)
  const { origin } = prepared
  const idsOf = (list: readonly DrawNode[]) => list.map(({ id }) => id)
  const onArtboard = ({ x, y }: DrawArtboard, list: readonly DrawNode[]) =>
    origin ? move(list, x - origin.artboard.x, y - origin.artboard.y) : intoView(editor, list)
  const error = hiddenLayerError(doc)
  if (mode === 'front' || mode === 'back') {
    const placed = origin ? nodes : intoView(editor, nodes)
    const beside = besideSelection(editor, doc, placed, mode === 'front')
    if (beside) return { doc: beside, ids: idsOf(placed) }
    if (error) return { error }
    return { doc: mode === 'front' ? atTop(doc, placed) : atBottom(doc, placed), ids: idsOf(placed) }
  }
  if (error) return { error }
  if (mode === 'allArtboards') {
    const placed = doc.artboards.flatMap((board, at) => onArtboard(board, at ? nodes.map(copyWithFreshIds) : nodes))
    return { doc: atTop(doc, placed), ids: idsOf(placed) }
  }
  const placed = mode === 'inPlace' ? onArtboard(activeArtboard(doc), nodes) : intoView(editor, nodes)
  return { doc: atTop(doc, placed), ids: idsOf(placed) }
}
