// Where pictures, tables and their like go that come into a text: what stands on a line of its own would tear a word apart.
import type { Command } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { TextSelection } from '@tiptap/pm/state'
import { WITHOUT_BLANKS } from '../../../../shared/design/flow/words.ts'

/** Above or below the paragraph, whichever is nearer. */
export function besideWords(doc: Node, at: number): number {
  const place = doc.resolve(Math.min(at, doc.content.size))
  if (!place.parent.isTextblock) return place.pos
  return place.parentOffset * 2 < place.parent.content.size ? place.start() : place.end()
}

/** Whatever stands there without a room between belongs together, as a word and its footnote. */
export function isInWord(doc: Node, at: number): boolean {
  const { parent, parentOffset } = doc.resolve(Math.min(at, doc.content.size))
  if (!parent.isTextblock || !parentOffset || parentOffset === parent.content.size) return false
  const around = parent.textBetween(parentOffset - 1, parentOffset + 1, '', ({ type }) => (type.name === 'hardBreak' ? ' ' : '*'))
  // Between two letters of such a script may end a word, before a footnote never.
  return /^\S+$/.test(around) && (around.endsWith('*') || !WITHOUT_BLANKS.test(around))
}

/** The place itself unless it lies within a word. */
export const outsideWord = (doc: Node, at: number): number => (isInWord(doc, at) ? besideWords(doc, at) : Math.min(at, doc.content.size))

/** For the caret, before something is put in there. */
export const leaveWord: Command = ({ tr, dispatch }) => {
  const { empty, from } = tr.selection
  if (dispatch && empty && isInWord(tr.doc, from)) tr.setSelection(TextSelection.create(tr.doc, besideWords(tr.doc, from)))
  return true
}
