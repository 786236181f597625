// Layers that become one, and shapes that become pixels.
import { assetSrc, isDrawImageSrc, putAsset } from '../../../../shared/draw/doc/assets.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import type { DrawBox, DrawDocV2, DrawLayer, DrawNode, RasterLayer, VectorLayer } from '../../../../shared/draw/doc/types.ts'
import { Reach } from '../../../../shared/draw/geometry/boxes.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { activeArtboard, rasterFrame, rasterLayerFrame } from '../../../../shared/draw/ops/artboards.ts'
import { drawBoxToSvg } from '../../../../shared/draw/render/svg.ts'
import type { DrawEditor } from '../core/editor.ts'
import { createSurface, decodePicture, rasteriseSvg, surfaceContext, surfacePng } from '../paint/surface.ts'
import { withFonts } from '../paint/svgFonts.ts'

const MOST_SIDE = 12_000

const NORMAL = { opacity: 1, blend: 'normal' } as const
const isPlain = ({ blend, opacity }: DrawLayer): boolean => opacity === 1 && blend === 'normal'
/** What the layer did to the look of its objects, a group does from now on. */
const looseObjects = (layer: VectorLayer): readonly DrawNode[] =>
  isPlain(layer) || !layer.objects.length
    ? layer.objects
    : [{ id: drawId('grp'), type: 'group', children: layer.objects, opacity: layer.opacity, blend: layer.blend }]
export function mergedVectorLayer(below: VectorLayer, above: VectorLayer): VectorLayer {
  return { ...below, ...NORMAL, objects: [...looseObjects(below), ...looseObjects(above)] }
}

const hasWidget = (object: DrawNode): boolean => object.type === 'widget' || (object.type === 'group' && object.children.some(hasWidget))
const isHidden = (object: DrawNode): boolean => object.type !== 'opaque' && object.hidden === true

function areaOf(doc: DrawDocV2, layers: readonly DrawLayer[]): DrawBox {
  const reach = new Reach()
  const add = ({ x, y, w, h }: DrawBox) => {
    reach.add(Math.floor(x), Math.floor(y))
    reach.add(Math.ceil(x + w), Math.ceil(y + h))
  }
  add(activeArtboard(doc))
  for (const layer of layers) {
    if (layer.kind === 'raster') add(rasterLayerFrame(doc, layer))
    else
      for (const object of layer.objects) {
        const box = isHidden(object) ? undefined : factsOf(object).reach
        if (box) add(box)
      }
  }
  return reach.box as DrawBox
}

/** Bottom first, as the stage shows them. */
async function painted(doc: DrawDocV2, layers: readonly DrawLayer[], area: DrawBox): Promise<string> {
  const surface = createSurface(area.w, area.h)
  const context = surfaceContext(surface)
  for (const layer of layers) {
    context.globalAlpha = layer.opacity
    context.globalCompositeOperation = layer.blend === 'normal' ? 'source-over' : layer.blend
    if (layer.kind === 'raster') {
      const src = assetSrc(doc.assets, layer.assetId)
      const { x, y, w, h } = rasterLayerFrame(doc, layer)
      if (src) context.drawImage(await decodePicture(src), x - area.x, y - area.y, w, h)
    } else {
      const { template: _, ...shown } = { ...layer, ...NORMAL, visible: true }
      const svg = await withFonts(drawBoxToSvg({ ...doc, layers: [shown] }, area))
      context.drawImage(await rasteriseSvg(svg, area.w, area.h), 0, 0)
    }
  }
  return surfacePng(surface)
}

/** Puts the layers as pixels in the place of the lowest one. What is hidden in them stays a shape, on a layer above. */
async function toPixels(editor: DrawEditor, layers: readonly DrawLayer[], label: string): Promise<void> {
  const [lowest] = layers
  if (!lowest) return
  const objects = layers.flatMap((layer) => (layer.kind === 'vector' ? layer.objects : []))
  if (objects.some(hasWidget)) return editor.status('Live widgets can’t become pixels. Move them to another layer first.')
  const area = areaOf(editor.doc(), layers)
  if (area.w > MOST_SIDE || area.h > MOST_SIDE)
    return editor.status('These layers reach too far to become one picture. Move what lies far off nearer to the artboards first.')
  editor.busy(`${label}…`)
  try {
    await editor.settle()
    const dataUrl = await painted(editor.doc(), layers, area)
    const doc = editor.doc()
    const isSame = layers.every((layer) => doc.layers.includes(layer))
    if (!isSame) return editor.status('These layers were changed meanwhile, so they stay as they are.')
    if (!isDrawImageSrc(dataUrl)) throw new Error('no picture')
    const { assets, id } = putAsset(doc.assets, dataUrl, { w: area.w, h: area.h })
    const usual = rasterFrame(doc)
    const isUsual = (['x', 'y', 'w', 'h'] as const).every((side) => usual[side] === area[side])
    const { blend, locked, name, visible } = lowest
    const made: RasterLayer = {
      ...{ id: drawId('lyr'), kind: 'raster', name, visible, locked, ...NORMAL, blend, assetId: id },
      ...(!isUsual && { frame: area }),
    }
    const hidden = objects.filter(isHidden)
    const kept: DrawLayer[] = hidden.length
      ? [{ id: drawId('lyr'), kind: 'vector', name: `${name} (hidden)`, visible: true, locked: false, ...NORMAL, objects: hidden }]
      : []
    const next = doc.layers.flatMap((layer) => (layer === lowest ? [made, ...kept] : layers.includes(layer) ? [] : [layer]))
    const isActive = layers.some((layer) => layer.id === doc.activeLayerId)
    editor.history.commit({ ...doc, assets, layers: next, ...(isActive && { activeLayerId: made.id }) }, label)
    editor.select([])
  } catch (error) {
    console.error('[draw] layers could not become pixels', error)
    editor.status('These layers could not be turned into pixels. They are as they were.')
  } finally {
    editor.busy(null)
  }
}

export const rasterizeLayer = (editor: DrawEditor, layer: DrawLayer) =>
  layer.kind === 'vector' ? toPixels(editor, [layer], 'Rasterize layer') : editor.status('This layer is painted already.')

export function mergeLayerDown(editor: DrawEditor, above: DrawLayer) {
  const doc = editor.doc()
  const below = doc.layers[doc.layers.indexOf(above) - 1]
  if (!below) return editor.status('There is no layer below to merge into.')
  if ([above, below].some(({ locked, visible }) => locked || !visible)) return editor.status('Show and unlock both layers to merge them.')
  if (above.kind === 'raster' || below.kind === 'raster') return toPixels(editor, [below, above], 'Merge down')
  const merged = mergedVectorLayer(below, above)
  const layers = doc.layers.filter((layer) => layer !== above).map((layer) => (layer === below ? merged : layer))
  const activeLayerId = doc.activeLayerId === above.id ? below.id : doc.activeLayerId
  return editor.history.commit({ ...doc, layers, activeLayerId }, 'Merge down')
}
