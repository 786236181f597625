// Copying, cutting and pasting in a drawing.
import { counted } from '../../../../shared/counted.ts'
import { editableSelection } from '../../../../shared/draw/ops/selection.ts'
import { removeDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import { DRAWING_TYPE } from '../../../../shared/interchange/drawingType.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { type ClipboardInput, isDrawnCopy, offerOf } from '../../lib/pastePayload/clipboardForms.ts'
import { noteCopiedDrawing } from '../../lib/pastePayload/copiedDrawing.ts'
import { readSystemClipboard } from '../../lib/pastePayload/systemClipboard.ts'
import { olderFormatObstacle, olderFormatReason } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'
import { rasteriseSvgText } from '../files/rasterise.ts'
import { type Inserted, type PasteMode, type PreparedPaste, pasteDrawingNodes } from './insert.ts'
import { buildDrawingPayload, type CopiedDrawing, parseDrawingPayload } from './payload.ts'
import type { Preparation } from './prepare.ts'

const SHARPNESS = 2
const LONGEST_SIDE = 8000
/** A paste right after a copy waits for what is being written. */
let writing: Promise<unknown> = Promise.resolve()
/** What was copied here last is pasted without a wait, so that an undo right after it takes back the paste. */
let latest: { json: string; isOnItsWay: boolean } | undefined

async function write(editor: DrawEditor, { json, payload, size, svg }: CopiedDrawing): Promise<boolean> {
  editor.busy('Copying…')
  try {
    const scale = Math.min(SHARPNESS, LONGEST_SIDE / Math.max(size.w, size.h))
    const png = svg && (await rasteriseSvgText(svg, size.w * scale, size.h * scale).catch(() => undefined))
    const answer = await api.draw.clipboardWrite({ json, svg, ...(png && { png, pngScale: Math.max(1, scale) }) })
    const objects = counted(payload.nodes.length, 'object')
    if (!answer.ok) editor.status(`Couldn't copy: ${answer.error || 'the clipboard refused the write.'}`)
    else if (png) editor.status(`Copied ${objects}.`)
    else editor.status(`Copied ${objects} as vectors only: the picture other apps paste could not be drawn.`)
    if (answer.ok) await noteCopiedDrawing(json)
    return answer.ok
  } catch (error) {
    console.error('[draw] could not copy', error)
    editor.status("Couldn't copy: the clipboard refused the write.")
    return false
  } finally {
    editor.busy(null)
  }
}

/** `data`: of the event that asked, which can take the objects at once; the picture follows. */
export function copyDrawingSelection(editor: DrawEditor, data?: DataTransfer | null): Promise<boolean> {
  const made = buildDrawingPayload(editor.doc(), editor.get().selection)
  if (!made) {
    editor.status('Select something to copy.')
    return Promise.resolve(false)
  }
  data?.setData(DRAWING_TYPE, made.json)
  const copied = { json: made.json, isOnItsWay: true }
  latest = copied
  const done = write(editor, made).finally(() => {
    copied.isOnItsWay = false
  })
  writing = done
  return done
}

/** Nothing goes before the clipboard has it. An undo right after it waits, or it would take back the step before. */
export const cutDrawingSelection = (editor: DrawEditor, data?: DataTransfer | null): Promise<void> => editor.waitFor(cut(editor, data))

async function cut(editor: DrawEditor, data?: DataTransfer | null): Promise<void> {
  const ids = editableSelection(editor.doc(), editor.get().selection)
  if (editor.get().readOnly || !ids.length) return editor.status('Select something that is not locked or hidden first.')
  const done = copyDrawingSelection(editor, data)
  // A paste comes after the cut.
  const copied = latest
  latest = undefined
  if (!(await done)) return
  latest ??= copied
  const there = editableSelection(editor.doc(), ids)
  if (!there.length) return
  editor.history.commit(removeDrawObjects(editor.doc(), new Set(there)), 'Cut')
  editor.select([])
}

export async function copySvgCode(editor: DrawEditor): Promise<void> {
  const made = buildDrawingPayload(editor.doc(), editor.get().selection)
  if (!made) return editor.status('Select something to copy.')
  const answer = await api.draw.clipboardWrite({ json: made.json, svg: made.svg, svgAsText: true })
  editor.status(answer.ok ? 'Copied as SVG code.' : `Couldn't copy: ${answer.error || 'the clipboard refused the write.'}`)
}

const LABELS: Readonly<Record<PasteMode, string>> = {
  paste: 'Paste',
  inPlace: 'Paste in place',
  front: 'Paste in front',
  back: 'Paste behind',
  allArtboards: 'Paste on all artboards',
}

export function keepInserted(editor: DrawEditor, inserted: Inserted, label: string, verb: 'paste' | 'insert'): string | undefined {
  if ('error' in inserted) return inserted.error
  const state = editor.get()
  const obstacle = olderFormatObstacle(state, inserted.doc)
  if (obstacle !== undefined)
    return `Can't ${verb} into this drawing yet: it is saved in the older format, which can't hold ${obstacle} (${olderFormatReason(state)}).`
  editor.history.commit(inserted.doc, label)
  editor.select(inserted.ids)
  return undefined
}

/** Nothing when the clipboard may hold something else by now. */
function justCopied(given: ClipboardInput | undefined): PreparedPaste | undefined {
  const { drawing, ...others } = given?.own ?? {}
  if (!latest || isDrawnCopy(others) || !(latest.isOnItsWay || drawing === latest.json)) return undefined
  const read = parseDrawingPayload(parseJson(latest.json))
  if (!read?.nodes.length || read.dropped) return undefined
  const { artboard, assets, bounds, nodes, swatches } = read
  return { nodes, assets, swatches, origin: { artboard, bounds } }
}

async function prepare(editor: DrawEditor, given: ClipboardInput | undefined): Promise<Preparation> {
  const { prepareOffer, preparePaste } = await import('./prepare.ts')
  await writing.catch(() => undefined)
  // Of another editor of ours: it offers more than what other programs see of it.
  if (given?.own && isDrawnCopy({ ...given.own, drawing: '' })) return prepareOffer(editor, await offerOf(given))
  const read = await api.draw.clipboardRead()
  if (read.native || read.files || read.skippedFiles) return preparePaste(editor, read)
  const input = given ?? (await readSystemClipboard())
  const offer = await offerOf(input)
  if (offer.kind || offer.refused) return prepareOffer(editor, offer)
  // Words may hold a table, or more than a drawing can say.
  const isDrawn = read.svg || read.image || offer.forms.some(({ kind }) => kind === 'svg')
  return !isDrawn && offer.forms.length ? prepareOffer(editor, offer) : preparePaste(editor, read)
}

export async function pasteIntoDrawing(editor: DrawEditor, mode: PasteMode, input?: ClipboardInput): Promise<boolean> {
  if (editor.get().readOnly) return false
  try {
    const prepared = justCopied(input) ?? (await prepare(editor, input))
    const error =
      'error' in prepared ? prepared.error : keepInserted(editor, pasteDrawingNodes(editor, prepared, mode), LABELS[mode], 'paste')
    editor.status(error ?? ('note' in prepared ? (prepared.note ?? null) : null))
    return error === undefined
  } catch (error) {
    console.error('[draw] could not paste', error)
    editor.status('This could not be pasted.')
    return false
  }
}
