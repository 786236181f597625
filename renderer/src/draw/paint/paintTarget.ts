// The layer that the brushes paint on. Without one under the pointer the first press makes it.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { vectorLayer } from '../../../../shared/draw/doc/layers.ts'
import type { DrawBox, DrawDocV2, DrawPoint, RasterLayer } from '../../../../shared/draw/doc/types.ts'
import { isInBox } from '../../../../shared/draw/geometry/boxes.ts'
import { artboardAtPoint, rasterFrame, rasterLayerFrame } from '../../../../shared/draw/ops/artboards.ts'
import { olderFormatObstacle, olderFormatReason } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'

const isPainted = (layer: DrawDocV2['layers'][number] | undefined): layer is RasterLayer => layer?.kind === 'raster'
const isSameBox = (a: DrawBox, b: DrawBox): boolean => a.x === b.x && a.y === b.y && a.w === b.w && a.h === b.h
const covers = (doc: DrawDocV2, layer: RasterLayer, point: DrawPoint | undefined): boolean =>
  !point || isInBox(rasterLayerFrame(doc, layer), point)

function refusal({ locked, visible }: RasterLayer): string | undefined {
  if (locked) return 'That paint layer is locked — unlock it to paint on it.'
  return visible ? undefined : 'That paint layer is hidden — show it to paint on it.'
}

/** The id of a paint layer that may be painted on at the point, taken in hand or made when it has to be. */
export function ensurePaintLayer(editor: DrawEditor, point?: DrawPoint): string | null {
  const doc = editor.doc()
  const active = doc.layers.find(({ id }) => id === doc.activeLayerId)
  if (isPainted(active) && covers(doc, active, point)) {
    const reason = refusal(active)
    if (reason) editor.status(reason)
    return reason ? null : active.id
  }
  const open = doc.layers.filter(isPainted).findLast((layer) => !refusal(layer) && covers(doc, layer, point))
  if (open) {
    editor.history.replace({ ...doc, activeLayerId: open.id })
    return open.id
  }
  const board = point && artboardAtPoint(doc, point)
  if (point && !board && !isInBox(rasterFrame(doc), point)) {
    editor.status('Paint on an artboard: there is nothing to paint on here.')
    return null
  }
  const { objects: _, ...fields } = vectorLayer(`Paint ${doc.layers.filter(isPainted).length + 1}`)
  const usual = rasterFrame(doc)
  const frame = board && !isSameBox(board, usual) ? { frame: { x: board.x, y: board.y, w: board.w, h: board.h } } : undefined
  const layer: RasterLayer = { ...fields, id: drawId('lyr'), kind: 'raster', ...frame }
  const at = doc.layers.findIndex(({ id }) => id === doc.activeLayerId)
  const layers = doc.layers.toSpliced(at < 0 ? doc.layers.length : at + 1, 0, layer)
  const next = { ...doc, layers, activeLayerId: layer.id }
  if (olderFormatObstacle(editor.get(), next)) {
    editor.status(`Only the first artboard can be painted on: ${olderFormatReason(editor.get())}.`)
    return null
  }
  editor.history.commit(next, 'New paint layer')
  return layer.id
}

/** Nothing when this press cannot paint; the status line says why. A fill waits for the next press: it would cover the whole new layer. */
export function paintTarget(editor: DrawEditor, point: DrawPoint, use: 'paint' | 'erase' | 'fill'): string | null {
  const doc = editor.doc()
  const active = doc.layers.find(({ id }) => id === doc.activeLayerId)
  const isAtHand = isPainted(active) && covers(doc, active, point)
  if (use === 'erase' && !isAtHand && !doc.layers.some((layer) => isPainted(layer) && !refusal(layer) && covers(doc, layer, point))) {
    editor.status('The eraser works on paint layers, and there is none here that it may change.')
    return null
  }
  const layerId = ensurePaintLayer(editor, point)
  if (!layerId) return null
  const isOther = layerId !== active?.id
  const isReady = editor.raster.hasSurface(layerId)
  if (isOther && use !== 'erase') editor.status('Added a paint layer for you — draw away.')
  else editor.status(isReady ? null : 'That paint layer is not ready yet — try the stroke again.')
  return isReady && !(isOther && use === 'fill') ? layerId : null
}
