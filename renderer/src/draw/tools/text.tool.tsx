// Puts a text into the drawing and begins to type it: a drag gives its box, a click its place. On a text that is there it types into that.
import { contrastRatio, readableTextOn } from '../../../../shared/colours.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { INK, solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawPoint, DrawText } from '../../../../shared/draw/doc/types.ts'
import { clampNumber } from '../../../../shared/draw/doc/values.ts'
import { boxBetween } from '../../../../shared/draw/geometry/boxes.ts'
import { activeArtboard, artboardAtPoint } from '../../../../shared/draw/ops/artboards.ts'
import { addObjectToLayer } from '../../../../shared/draw/ops/layers.ts'
import { resolvePaint } from '../../../../shared/draw/render/paint.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawStudioState } from '../core/state.ts'
import { beginTyping } from '../type/typing.ts'
import { DashedBox } from './marquee.tsx'
import type { DrawTool } from './registry.ts'

interface TextData {
  from: DrawPoint
  to: DrawPoint
}
const USUAL_SIZE = 48
const LEAST_WIDTH = 8
const MOST_WIDTH = 320

function newText({ doc, fill }: DrawStudioState, { from, to }: TextData): DrawText {
  const box = boxBetween(from, to)
  const isDragged = box.w > LEAST_WIDTH
  const board = artboardAtPoint(doc, from) ?? activeArtboard(doc)
  const fontSize = isDragged && box.h > 12 ? clampNumber(box.h * 0.5, 8, 200) : USUAL_SIZE
  const place = isDragged ? { x: box.x, y: box.y, w: box.w } : { ...from, w: clampNumber(board.x + board.w - from.x - 8, 80, MOST_WIDTH) }
  return { id: drawId('obj'), type: 'text', ...place, text: '', fontSize, fill: fill.type === 'none' ? solid(INK) : fill }
}

const LARGE_WORDS = 3

/** Words in the very colour of the shape on which they begin could not be seen. They may run on beside it: there too they must be seen. */
function seenOnShape(editor: DrawEditor, text: DrawText): DrawText {
  const under = editor.hitTestDeep({ x: text.x + text.fontSize / 4, y: text.y + text.fontSize / 2 })
  if (under?.type !== 'path') return text
  const doc = editor.doc()
  const { background } = artboardAtPoint(doc, text) ?? activeArtboard(doc)
  const [ground, ink, sheet] = [under.fill, text.fill, background].map((paint) => resolvePaint(doc, paint))
  if (ground?.type !== 'solid' || ink?.type !== 'solid' || ground.color !== ink.color) return text
  const onSheet = readableTextOn(sheet?.type === 'solid' ? sheet.color : '#ffffff')
  return { ...text, fill: solid(contrastRatio(onSheet, ink.color) >= LARGE_WORDS ? onSheet : readableTextOn(ink.color)) }
}

function putText(editor: DrawEditor, data: TextData): void {
  const state = editor.get()
  const made = editor.text.measure(seenOnShape(editor, newText(state, data)))
  const txn = editor.history.begin('Type')
  txn.preview(addObjectToLayer(state.doc, made))
  editor.select([made.id])
  beginTyping(editor, made.id, txn)
}
const letGo = (editor: DrawEditor) => {
  if (editor.get().toolLocked !== 'text') editor.setTool('select')
}

export default {
  id: 'text',
  label: 'Type',
  icon: 'title',
  group: 3,
  order: 110,
  key: 'T',
  cursor: 'text',
  onPointerDown(editor, { p }) {
    editor.set({ gesture: { toolId: 'text', data: { from: p, to: p } satisfies TextData } })
  },
  onPointerMove(editor, { p }) {
    const data = editor.get().gesture?.data as TextData
    editor.set({ gesture: { toolId: 'text', data: { ...data, to: p } } })
  },
  onPointerUp(editor) {
    const state = editor.get()
    const data = state.gesture?.data as TextData
    const isClick = boxBetween(data.from, data.to).w <= LEAST_WIDTH
    const there = isClick ? editor.hitTestDeep(data.from) : undefined
    if (there?.type === 'text') {
      editor.select([there.id])
      beginTyping(editor, there.id)
    } else putText(editor, data)
    letGo(editor)
  },
  onPlace(editor) {
    const { h, w, x, y } = editor.viewport.visibleRect() ?? activeArtboard(editor.doc())
    const at = { x: Math.round(x + (w - MOST_WIDTH) / 2), y: Math.round(y + (h - USUAL_SIZE) / 2) }
    putText(editor, { from: at, to: at })
    letGo(editor)
    editor.status('Escape ends the text, F2 goes on with it.')
  },
  Overlay({ k, state: { gesture } }) {
    if (gesture?.toolId !== 'text') return null
    const { from, to } = gesture.data as TextData
    return <DashedBox box={boxBetween(from, to)} k={k} />
  },
} satisfies DrawTool
