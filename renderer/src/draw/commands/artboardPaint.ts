// Another size of an artboard, with the painted layers on it: their pixels keep their size, and are drawn anew into a larger picture.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import {
  activeArtboard,
  applyRasterReframes,
  artboardById,
  type RasterReframe,
  type ResizeAnchor,
  rasterReframesFor,
  resizeActiveArtboard,
  resizeAnchorOffset,
} from '../../../../shared/draw/ops/artboards.ts'
import type { DrawEditor } from '../core/editor.ts'
import { reframeRasterLayers } from '../paint/reframe.ts'

type Redrawn = Awaited<ReturnType<typeof reframeRasterLayers>>
const pictureOf = (doc: DrawDocV2, layerId: string): string | undefined => {
  const layer = doc.layers.find(({ id }) => id === layerId)
  return layer?.kind === 'raster' ? layer.assetId : undefined
}
/** From the drawing as it is when they are done: strokes that were painted meanwhile are in the pictures. */
async function redrawSettled(editor: DrawEditor, reframes: readonly RasterReframe[]): Promise<Redrawn> {
  for (;;) {
    await editor.settle()
    const doc = editor.doc()
    const redrawn = await reframeRasterLayers(editor, reframes, doc)
    const now = editor.doc()
    if (reframes.every(({ layerId }) => pictureOf(now, layerId) === pictureOf(doc, layerId))) return redrawn
  }
}
async function whileBusy(editor: DrawEditor, text: string, work: () => Promise<void>): Promise<void> {
  editor.busy(text)
  try {
    await work()
  } catch (error) {
    console.error('[draw] could not change the paint of an artboard', error)
    editor.status('The painted layers could not be changed. They are as they were.')
  } finally {
    editor.busy(null)
  }
}
const framed = (doc: DrawDocV2, reframes: readonly RasterReframe[], { assets, ids }: Redrawn): DrawDocV2 =>
  applyRasterReframes(doc, reframes, ids, { ...doc.assets, ...assets })

/** What else was changed while the pictures were drawn stays. */
export async function changeArtboardWithPaint(
  editor: DrawEditor,
  id: string,
  change: (doc: DrawDocV2) => DrawDocV2,
  label: string,
): Promise<void> {
  const doc = editor.doc()
  const changed = change(doc)
  const before = artboardById(doc, id)
  const after = artboardById(changed, id)
  if (!before || !after || changed === doc) return
  const reframes = rasterReframesFor(doc, before, after)
  if (!reframes.length) return editor.history.commit(changed, label)
  await whileBusy(editor, 'Resizing paint…', async () => {
    const redrawn = await redrawSettled(editor, reframes)
    editor.history.commit(framed(change(editor.doc()), reframes, redrawn), label)
  })
}

export async function resizeArtboardWithPaint(editor: DrawEditor, w: number, h: number, anchor: ResizeAnchor = 'nw'): Promise<void> {
  const doc = editor.doc()
  const board = activeArtboard(doc)
  if (editor.get().readOnly || (board.w === w && board.h === h)) return
  // Of several artboards the one moves, of a single one the artwork.
  const way = doc.artboards.length > 1 ? { dx: 0, dy: 0 } : resizeAnchorOffset(board, { w, h }, anchor)
  const reframes = rasterReframesFor(doc, board, activeArtboard(resizeActiveArtboard(doc, { w, h }, anchor)), way)
  const resized = () => resizeActiveArtboard(editor.doc(), { w, h }, anchor)
  if (!reframes.length) return editor.history.commit(resized(), 'Artboard size')
  await whileBusy(editor, 'Resizing…', async () => {
    const redrawn = await redrawSettled(editor, reframes)
    editor.history.commit(framed(resized(), reframes, redrawn), 'Artboard size')
  })
}

/** Joins the step in which the hand has just resized the artboard. */
export async function reframePaintAfterArtboardChange(editor: DrawEditor, before: DrawDocV2, id: string): Promise<void> {
  const old = artboardById(before, id)
  const board = artboardById(editor.doc(), id)
  const reframes = old && board ? rasterReframesFor(before, old, board) : []
  if (!reframes.length) return
  await whileBusy(editor, 'Resizing paint…', async () => {
    const redrawn = await redrawSettled(editor, reframes)
    const now = artboardById(editor.doc(), id)
    // Undone meanwhile: the paint is as it was, too.
    if (now?.w === board?.w && now?.h === board?.h) editor.history.replace(framed(editor.doc(), reframes, redrawn))
  })
}
