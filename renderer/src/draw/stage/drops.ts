// What is dropped onto the stage. Pictures and other files come with the commands that place them.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import type { DrawPoint, DrawWidget } from '../../../../shared/draw/doc/types.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import { FILE_DRAG_TYPE, parseFileDragPayload } from '../../../../shared/interchange/fileDrag.ts'
import { toWidgetFileRef } from '../../../../shared/widgetFiles.ts'
import { fitEmbedSize, isCatalogueDrag, READ_ONLY_REASON, resolveDroppedEmbed } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { commandById } from '../core/registry.ts'

/** Takes `{ files, point }`. */
const PLACE_FILES = 'file.placeFiles'

const isEntries = (data: DataTransfer) => data.types.includes(FILE_DRAG_TYPE)
export const takesDrop = (data: DataTransfer): boolean =>
  isEntries(data) || isCatalogueDrag(data) || (data.types.includes('Files') && commandById(PLACE_FILES) !== undefined)

/** In the middle of the artboard, or with its corner at the point. */
export async function placeWidget(editor: DrawEditor, widgetId: string, at?: DrawPoint): Promise<void> {
  const board = activeArtboard(editor.doc())
  const { w, h } = await fitEmbedSize(widgetId, { w: 0.4 * board.w, h: 0.28 * board.w, maxH: 0.8 * board.h })
  const corner = at ?? { x: board.x + (board.w - w) / 2, y: board.y + (board.h - h) / 2 }
  const made: DrawWidget = { id: drawId('obj'), type: 'widget', x: Math.round(corner.x), y: Math.round(corner.y), w, h, widgetId }
  // The drawing as it is now: measuring took its time.
  editor.history.commit(addObjectToLayer(editor.doc(), made), 'Place work widget')
  if (!editor.get().readOnly) editor.select([made.id])
}

/** Entries of Files: work widgets live, everything else as what a drawing can make of it. */
async function dropEntries(editor: DrawEditor, text: string, point: DrawPoint, alt: boolean): Promise<void> {
  const read = parseFileDragPayload(text)
  if (!read.ok) return editor.status(read.reason)
  const { readOnly } = editor.get()
  const live = alt || readOnly ? [] : read.payload.refs.filter(({ docId, docType }) => docType === 'widget' && docId)
  for (const { docId = '' } of live) await placeWidget(editor, toWidgetFileRef(docId), point)
  const others = read.payload.refs.filter((ref) => !live.includes(ref))
  if (!others.length) return
  const { dropFilesOfOurs } = await import('../files/dropEntries.ts')
  await dropFilesOfOurs(editor, others, point, alt)
}

export async function dropOnStage(editor: DrawEditor, event: DragEvent, point: DrawPoint): Promise<void> {
  const data = event.dataTransfer
  if (!data || !takesDrop(data)) return
  event.preventDefault()
  event.stopPropagation()
  if (editor.get().readOnly) return editor.status(READ_ONLY_REASON)
  // On a desk, Undo would take away the whole widget.
  editor.ui.focus()
  if (isEntries(data)) return dropEntries(editor, data.getData(FILE_DRAG_TYPE), point, event.altKey)
  if (data.files.length) return editor.run(PLACE_FILES, { files: [...data.files], point })
  const widgetId = await resolveDroppedEmbed(data)
  const own = editor.host.docOps()?.id
  if (own !== undefined && widgetId === `doc:${own}`) return editor.status('A drawing cannot be put into itself.')
  if (widgetId) await placeWidget(editor, widgetId)
}
