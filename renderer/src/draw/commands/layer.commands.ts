// The layers of a drawing.
import { DRAW_BLEND_MODES, normDrawBlend } from '../../../../shared/draw/doc/colours.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { vectorLayer } from '../../../../shared/draw/doc/layers.ts'
import type { DrawDocV2, DrawLayer } from '../../../../shared/draw/doc/types.ts'
import { isNumber, type Stored, unit01 } from '../../../../shared/draw/doc/values.ts'
import { activeArtboard, rasterFrame } from '../../../../shared/draw/ops/artboards.ts'
import { patchLayer } from '../../../../shared/draw/ops/layers.ts'
import { editableSelection } from '../../../../shared/draw/ops/selection.ts'
import { copyWithFreshIds } from '../../../../shared/draw/ops/tree.ts'
import { type DrawCommand, type DrawMenu, writableOnly } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { togglePanel } from '../shell/railItems.ts'
import { mergeLayerDown, rasterizeLayer } from './layerPixels.ts'

export const menus: readonly DrawMenu[] = [{ path: 'window', label: 'Window', order: 60 }]

/** Directly above the active one, and active itself. */
function addAbove(doc: DrawDocV2, layer: DrawLayer, below = doc.activeLayerId): DrawDocV2 {
  const at = doc.layers.findIndex(({ id }) => id === below)
  return { ...doc, layers: doc.layers.toSpliced(at < 0 ? doc.layers.length : at + 1, 0, layer), activeLayerId: layer.id }
}
const nextName = ({ layers }: DrawDocV2): string => `Layer ${layers.length + 1}`
const layerOf = (editor: DrawEditor, argument: unknown): DrawLayer | undefined => {
  const wanted = typeof argument === 'string' ? argument : editor.doc().activeLayerId
  return editor.doc().layers.find(({ id }) => id === wanted)
}

const PATCH_LABELS: readonly (readonly [string, string])[] = [
  ['visible', 'Layer visibility'],
  ['locked', 'Layer lock'],
  ['name', 'Rename layer'],
  ['opacity', 'Layer opacity'],
  ['blend', 'Layer blend'],
]
function readPatch(raw: Stored): Partial<DrawLayer> {
  return {
    ...(typeof raw.visible === 'boolean' && { visible: raw.visible }),
    ...(typeof raw.locked === 'boolean' && { locked: raw.locked }),
    ...(typeof raw.name === 'string' && raw.name.trim() && { name: raw.name.trim() }),
    ...(isNumber(raw.opacity) && { opacity: unit01(raw.opacity, 1) }),
    ...(DRAW_BLEND_MODES.some((mode) => mode === raw.blend) && { blend: normDrawBlend(raw.blend) }),
  }
}

const own = (id: string, label: string, icon: string, run: DrawCommand['run']): DrawCommand => ({ id, label, icon, ...writableOnly, run })

export const commands: readonly DrawCommand[] = [
  {
    id: 'layer.activate',
    label: 'Choose a layer',
    // As with artboards, the choice is stored with the next change.
    run: (editor, id) => {
      const layer = layerOf(editor, id)
      if (layer) editor.set(({ doc }) => ({ doc: { ...doc, activeLayerId: layer.id } }))
    },
  },
  own('layer.patch', 'Change a layer', 'tune', (editor, argument) => {
    const { id, patch } = (argument ?? {}) as { id?: unknown; patch?: Stored }
    if (typeof id !== 'string' || typeof patch !== 'object') return
    const read = readPatch(patch)
    const label = PATCH_LABELS.find(([field]) => field in read)?.[1] ?? 'Layer'
    editor.history.commit(patchLayer(editor.doc(), id, read), label)
    // What nobody can change any more keeps no handles.
    const { doc, selection } = editor.get()
    const left = editableSelection(doc, selection)
    if ((read.locked || read.visible === false) && left.length < selection.length) editor.select(left)
  }),
  own('layer.newVector', 'New vector layer', 'add', (editor) =>
    editor.history.commit(addAbove(editor.doc(), vectorLayer(nextName(editor.doc()))), 'New layer'),
  ),
  own('layer.newRaster', 'New paint layer', 'brush', (editor) => {
    const doc = editor.doc()
    const { objects: _, ...fields } = vectorLayer(nextName(doc))
    // Without an area of its own it covers the first artboard.
    const { x, y, w, h } = activeArtboard(doc)
    const usual = rasterFrame(doc)
    const isUsual = x === usual.x && y === usual.y && w === usual.w && h === usual.h
    editor.history.commit(addAbove(doc, { ...fields, kind: 'raster', ...(!isUsual && { frame: { x, y, w, h } }) }), 'New paint layer')
  }),
  own('layer.duplicate', 'Duplicate layer', 'control_point_duplicate', (editor, id) => {
    const layer = layerOf(editor, id)
    if (!layer) return
    const named = { ...layer, id: drawId('lyr'), name: `${layer.name} copy` }
    const copy = named.kind === 'vector' ? { ...named, objects: named.objects.map(copyWithFreshIds) } : named
    editor.history.commit(addAbove(editor.doc(), copy, layer.id), 'Duplicate layer')
  }),
  own('layer.delete', 'Delete layer', 'delete', (editor, id) => {
    const doc = editor.doc()
    const layer = layerOf(editor, id)
    if (!layer || doc.layers.length < 2) return editor.status('A document needs at least one layer.')
    const at = doc.layers.indexOf(layer)
    const layers = doc.layers.toSpliced(at, 1)
    const next = layers[Math.max(0, at - 1)] as DrawLayer
    const activeLayerId = doc.activeLayerId === layer.id ? next.id : doc.activeLayerId
    editor.history.commit({ ...doc, layers, activeLayerId }, 'Delete layer')
    editor.select(editor.get().selection.filter((one) => !(layer.kind === 'vector' && layer.objects.some((object) => object.id === one))))
  }),
  own('layer.mergeDown', 'Merge down', 'merge', (editor, id) => {
    const layer = layerOf(editor, id)
    return layer && mergeLayerDown(editor, layer)
  }),
  own('layer.rasterize', 'Rasterize layer', 'grid_on', (editor, id) => {
    const layer = layerOf(editor, id)
    return layer && rasterizeLayer(editor, layer)
  }),
  own('layer.move', 'Move layer', 'swap_vert', (editor, argument) => {
    const { delta, id } = (argument ?? {}) as { id?: unknown; delta?: unknown }
    const doc = editor.doc()
    const at = doc.layers.findIndex((layer) => layer.id === id)
    const to = at + (isNumber(delta) ? delta : 0)
    const layer = doc.layers[at]
    if (!layer || to === at || to < 0 || to >= doc.layers.length) return
    editor.history.commit({ ...doc, layers: doc.layers.toSpliced(at, 1).toSpliced(to, 0, layer) }, 'Move layer')
  }),
  {
    id: 'window.layers',
    label: 'Layers',
    icon: 'layers',
    menu: { path: 'window', order: 10 },
    checked: (editor) => editor.get().openPanels.includes('layers'),
    run: (editor) => togglePanel(editor, 'layers'),
  },
]
