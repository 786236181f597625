// Comments in a text that several people write: their places lie in the shared document and move with their words.
import type { Editor } from '@tiptap/core'
import { absolutePositionToRelativePosition, relativePositionToAbsolutePosition, ySyncPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import {
  buildAnchorQuote,
  type CommentAnchor,
  parseCommentAnchor,
  resolveCommentAnchor,
  type TextRange,
} from '../../../../shared/liveDocuments/commentAnchors.ts'
import { commentTextIndex, makeCommentAnchor, positionsOf, type TextIndex } from '../comments/anchors.ts'

/** The words between two places of the editor. */
export function makeSharedAnchor(editor: Editor, { from, to }: TextRange): CommentAnchor {
  const index = commentTextIndex(editor.state.doc)
  const local = makeCommentAnchor(index, from, to)
  const sync = ySyncPluginKey.getState(editor.state)
  if (!sync?.binding) return local
  const placeOf = (position: number) =>
    Y.relativePositionToJSON(absolutePositionToRelativePosition(position, sync.type, sync.binding.mapping))
  const quote = buildAnchorQuote(index.text, index.offsetOf(from), index.offsetOf(to))
  return { kind: 'yjs', start: placeOf(from), end: placeOf(to), ...(quote && { quote }) }
}

function sharedRange(editor: Editor, index: TextIndex, anchor: CommentAnchor | null): TextRange | null {
  if (!anchor) return null
  if (anchor.kind === 'local') return anchor
  const sync = ySyncPluginKey.getState(editor.state)
  if (!sync?.binding) return null
  const [from, to] = [anchor.start, anchor.end].map((place) => {
    try {
      return relativePositionToAbsolutePosition(sync.doc, sync.type, Y.createRelativePositionFromJSON(place), sync.binding.mapping)
    } catch {
      // Whatever else somebody may have stored as a place.
      return null
    }
  })
  return typeof from === 'number' && typeof to === 'number' ? { from: index.offsetOf(from), to: index.offsetOf(to) } : null
}

/** Where the words stand in the editor now, and whether their anchor has to be made anew. */
export function findShared(editor: Editor, index: TextIndex, json: string | null): { place: TextRange; isMoved: boolean } | null {
  const anchor = parseCommentAnchor(json)
  const found = resolveCommentAnchor(anchor, index.text, sharedRange(editor, index, anchor))
  return found.status === 'orphan' ? null : { place: positionsOf(index, found.range), isMoved: found.status === 'moved' }
}
