// Generated art comes into the drawing: as objects on a layer of their own or in the place of others, or as pixels.
import { counted } from '../../../../shared/counted.ts'
import { isDrawImageSrc, putAsset } from '../../../../shared/draw/doc/assets.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { vectorLayer } from '../../../../shared/draw/doc/layers.ts'
import type { DrawDocV2, DrawLayer, DrawNode, RasterLayer } from '../../../../shared/draw/doc/types.ts'
import { invertMatrix } from '../../../../shared/draw/geometry/matrix.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { pickedPlaces } from '../../../../shared/draw/ops/selection.ts'
import { transformDrawObject } from '../../../../shared/draw/ops/transform.ts'
import { findDrawObject, parentsMatrix, removeDrawObjects, replaceDrawObject } from '../../../../shared/draw/ops/tree.ts'
import { drawDocToSvg } from '../../../../shared/draw/render/svg.ts'
import { fitSceneObjects, sceneToDrawObjects } from '../../../../shared/draw/scene/sceneObjects.ts'
import type { DrawScene } from '../../../../shared/draw/scene/types.ts'
import { READ_ONLY_REASON } from '../../editorKit/index.ts'
import { undoKeys } from '../../lib/computerWords.ts'
import { olderFormatObstacle, olderFormatReason } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'

/** Why the drawing can take nothing just now. */
export const applyBlocker = (editor: Pick<DrawEditor, 'get'>): string | undefined => (editor.get().readOnly ? READ_ONLY_REASON : undefined)

export const objectsOfScene = (doc: DrawDocV2, scene: DrawScene, newId = drawId): DrawNode[] =>
  fitSceneObjects(sceneToDrawObjects(scene, { newId }).nodes, activeArtboard(doc))

/** On a white artboard, beside nothing else. */
export function previewSceneSvg(doc: DrawDocV2, scene: DrawScene): string | undefined {
  let count = 0
  const objects = objectsOfScene(doc, scene, (prefix) => `pv-${prefix}-${++count}`)
  if (!objects.length) return undefined
  const board = { ...activeArtboard(doc), background: { type: 'solid', color: '#ffffff' } } as const
  const layer = { ...vectorLayer('Preview', objects), id: 'pv-layer' }
  return drawDocToSvg({ ...doc, artboards: [board], activeArtboardId: board.id, layers: [layer] }, { artboardId: board.id })
}

function addAbove(doc: DrawDocV2, layer: DrawLayer): DrawDocV2 {
  const at = doc.layers.findIndex(({ id }) => id === doc.activeLayerId)
  return { ...doc, layers: doc.layers.toSpliced(at < 0 ? doc.layers.length : at + 1, 0, layer), activeLayerId: layer.id }
}

/** In the place of the topmost one that is still there. */
function putInPlace(doc: DrawDocV2, ids: readonly string[], nodes: readonly DrawNode[]): { doc: DrawDocV2; count: number } | undefined {
  const places = pickedPlaces(doc, ids)
  const top = places.at(-1)
  const back = top && invertMatrix(parentsMatrix(top.parents))
  if (!top || !back) return undefined
  const replaced = replaceDrawObject(
    doc,
    top.node.id,
    nodes.map((node) => transformDrawObject(node, back)),
  )
  return { doc: removeDrawObjects(replaced, new Set(places.slice(0, -1).map(({ node }) => node.id))), count: places.length }
}

export function applyScene(editor: DrawEditor, argument: unknown) {
  const { replaceIds = [], scene } = (argument ?? {}) as { scene?: DrawScene; replaceIds?: readonly string[] }
  if (!scene || applyBlocker(editor) !== undefined) return
  const doc = editor.doc()
  const nodes = objectsOfScene(doc, scene)
  if (!nodes.length) return editor.status('There was nothing in that result to draw.')
  const replaced = replaceIds.length ? putInPlace(doc, replaceIds, nodes) : undefined
  const next = replaced?.doc ?? addAbove(doc, vectorLayer(scene.name || 'Generated art', nodes))
  const obstacle = olderFormatObstacle(editor.get(), next)
  if (obstacle !== undefined)
    return editor.status(`This drawing is saved in the older format, which can't hold ${obstacle} (${olderFormatReason(editor.get())}).`)
  editor.history.commit(next, replaced ? 'Regenerate Selection' : 'Generate Art')
  editor.select(nodes.map(({ id }) => id).filter((id) => findDrawObject(next, id)))
  editor.status(
    replaced
      ? `Replaced ${counted(replaced.count, 'object')}. Undo (${undoKeys}) puts them back.`
      : `Added ${counted(nodes.length, 'object')} on a new layer. Undo (${undoKeys}) removes it.`,
  )
}

export function applyPaint(editor: DrawEditor, argument: unknown) {
  const { dataUrl, name = '' } = (argument ?? {}) as { dataUrl?: string; name?: string }
  if (!isDrawImageSrc(dataUrl) || applyBlocker(editor) !== undefined) return
  const doc = editor.doc()
  const board = activeArtboard(doc)
  const frame = { x: Math.round(board.x), y: Math.round(board.y), w: Math.round(board.w), h: Math.round(board.h) }
  const { assets, id } = putAsset(doc.assets, dataUrl)
  const { objects: _, ...plain } = vectorLayer(name.trim().slice(0, 60) || 'Generated art')
  const layer: RasterLayer = { ...plain, kind: 'raster', assetId: id, frame }
  editor.history.commit(addAbove({ ...doc, assets }, layer), 'Generate Art')
  editor.select([])
  editor.status(`Added on a new paint layer. Undo (${undoKeys}) removes it.`)
}
