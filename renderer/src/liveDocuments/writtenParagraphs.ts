// A paragraph that somebody deletes while another person writes in it comes back with the words that the first had not seen: whoever wrote them
// puts it back. Where it only became a heading, joined another or went elsewhere, the words go after it.
import { Extension } from '@tiptap/core'
import type { Node, Schema } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { type ProsemirrorBinding, prosemirrorJSONToYXmlFragment, ySyncPluginKey, yUndoPluginKey } from '@tiptap/y-tiptap'
import * as Y from 'yjs'
import { followBroughtBack, noteBroughtBack } from './broughtBack.ts'
import { updatesOfOthers } from './liveConnection.ts'

type Type = Y.AbstractType<unknown>
/** What the editor shows of a shared element or text. */
type Shown = Node | readonly Node[] | undefined

/** What went with the paragraph: words known to whoever deleted it, and the newer ones of each writer. */
interface Piece {
  letters: string
  /** Null where they were known. */
  writer: number | null
}
interface Gone {
  pieces: readonly Piece[]
  /** What was deleted as a whole, which may be a list. */
  top: Type
  shown: Shown
  /** So far behind the beginning of the whole, and of the paragraph; null when this person writes elsewhere by now. */
  caret: { inTop: number; inBlock: number } | null
}
/** Where the caret goes: so far behind the beginning of this element. */
type Caret = { element: Type; offset: number } | null

const isText = (type: unknown): type is Y.XmlText => type instanceof Y.XmlText
const plainText = (text: Y.XmlText): string =>
  (text.toDelta() as { insert: unknown }[]).map(({ insert }) => (typeof insert === 'string' ? insert : '\ufffc')).join('')
const lettersOf = (pieces: readonly Piece[]): string => pieces.map(({ letters }) => letters).join('')

function childrenOf(type: Type, isWanted: (item: Y.Item) => boolean = () => true): Type[] {
  const children: Type[] = []
  for (let item = isText(type) ? null : type._start; item; item = item.right)
    if (!item.deleted && item.content instanceof Y.ContentType && isWanted(item)) children.push(item.content.type as Type)
  return children
}
const textsIn = (type: Type): Y.XmlText[] => (isText(type) ? [type] : childrenOf(type).flatMap(textsIn))

/** The texts that the transaction has changed or brought. */
function newTexts({ changed, beforeState }: Y.Transaction): Y.XmlText[] {
  const isNew = ({ id }: Y.Item) => id.clock >= (beforeState.get(id.client) ?? 0)
  return [...(changed.keys() as Iterable<Type>)]
    .filter((type) => !type._item?.deleted)
    .flatMap((type) => (isText(type) ? [type] : childrenOf(type, isNew).flatMap(textsIn)))
}

function readPieces(text: Y.XmlText, transaction: Y.Transaction, isKnown: (item: Y.Item) => boolean): Piece[] {
  const pieces: Piece[] = []
  for (let item = text._start; item; item = item.right)
    if (item.content instanceof Y.ContentString && Y.isDeleted(transaction.deleteSet, item.id))
      pieces.push({ letters: item.content.str, writer: isKnown(item) ? null : item.id.client })
  return pieces
}

function topOf(text: Type): Type {
  let top = text
  for (let type: Type | null = text; type; type = type.parent as Type | null) if (type._item?.deleted) top = type
  return top
}

function makeAnew(schema: Schema, shown: Shown, words: string): Y.XmlElement | Y.XmlText {
  const isWhole = shown !== undefined && !Array.isArray(shown)
  const inline = Array.isArray(shown) ? shown.map((node: Node) => node.toJSON()) : [{ type: 'text', text: words }]
  const block = isWhole ? (shown as Node).toJSON() : { type: 'paragraph', content: inline }
  const fragment = new Y.Doc().getXmlFragment('anew')
  prosemirrorJSONToYXmlFragment(schema, { type: 'doc', content: [block] }, fragment)
  const made = fragment.get(0) as Y.XmlElement
  return Array.isArray(shown) ? (made.get(0) as Y.XmlText).clone() : made.clone()
}

/** The words of this writer go where the others have the paragraph now. */
function followMoved(moved: Y.XmlText, { pieces, caret }: Gone, seen: string, own: number): Caret {
  const start = plainText(moved).indexOf(seen)
  let at = start
  for (const { letters, writer } of pieces) {
    if (writer === own) moved.insert(at, letters)
    if (writer === own || writer === null) at += letters.length
  }
  return caret && { element: moved.parent as Type, offset: start + caret.inBlock }
}

/** `back`: what is there again already, with all that was in it. */
function putBack(gone: Gone, transaction: Y.Transaction, { schema, back }: { schema: Schema; back: Set<Type> }): Caret {
  const { pieces, top, shown, caret } = gone
  const own = transaction.doc.clientID
  const seen = lettersOf(pieces.filter(({ writer }) => writer === null))
  const texts = seen.trim() ? newTexts(transaction) : []
  const moved = texts.find((text) => plainText(text) === seen) ?? texts.find((text) => plainText(text).includes(seen))
  if (moved) return followMoved(moved, gone, seen, own)
  if (back.has(top)) return null
  back.add(top)
  // Of several who wrote there, one brings the paragraph, and each their own words.
  const isFirst = pieces.every(({ writer }) => writer === null || writer >= own)
  const words = lettersOf(pieces.filter(({ writer }) => writer === own || (isFirst && writer === null)))
  const anew = makeAnew(schema, isFirst || isText(top) ? shown : undefined, words)
  const parent = top.parent as Y.XmlFragment
  let left = top._item?.left ?? null
  while (left?.deleted) left = left.left
  parent.insertAfter(left?.content instanceof Y.ContentType ? (left.content.type as unknown as Y.XmlElement) : null, [anew])
  noteBroughtBack(transaction.doc, top)
  const text = textsIn(anew as unknown as Type).find((one) => plainText(one) === lettersOf(pieces))
  let at = lettersOf(pieces).length
  for (const { letters, writer } of pieces.toReversed()) {
    at -= letters.length
    if (text && writer !== own && (writer !== null || !isFirst)) text.delete(at, letters.length)
  }
  if (!caret || !isFirst) return null
  return isText(anew)
    ? { element: parent as unknown as Type, offset: caret.inBlock }
    : { element: anew as unknown as Type, offset: caret.inTop }
}

function placeOf(doc: Node, wanted: unknown): number | null {
  let place: number | null = null
  doc.descendants((node, at) => {
    if (node === wanted) place = at
    return place === null
  })
  return place
}

function follow(doc: Y.Doc, view: EditorView): () => void {
  const shownOf = (type: Type): Shown => {
    const { binding } = (ySyncPluginKey.getState(view.state) ?? {}) as { binding?: ProsemirrorBinding }
    return binding?.mapping.get(type as never)
  }
  const caretIn = (type: Type): number | null => {
    const { head } = view.state.selection
    const node = shownOf(type)
    const place = node && placeOf(view.state.doc, node)
    return typeof place === 'number' && head > place && head < place + (node as Node).nodeSize ? head - place : null
  }
  const goTo = ({ element, offset }: NonNullable<Caret>) => {
    if (view.isDestroyed || view.composing) return
    const { tr, doc: shown } = view.state
    const place = placeOf(shown, shownOf(element))
    if (place === null) return
    const caret = shown.resolve(Math.min(place + offset, shown.content.size))
    view.dispatch(tr.setSelection(Selection.near(caret, -1)).setMeta('tracked', true))
  }

  const look = (transaction: Y.Transaction) => {
    const updates = updatesOfOthers(transaction)
    if (!updates || !transaction.deleteSet.clients.has(doc.clientID)) return
    // What an update deletes by name tells what its writer had seen. The rest went with what was around it.
    const known = updates.map((update) => Y.decodeUpdate(update).ds)
    const isKnown = ({ id }: Y.Item) => known.some((deleted) => Y.isDeleted(deleted, id))
    const texts = new Set<Y.XmlText>()
    Y.iterateDeletedStructs(transaction, transaction.deleteSet, (item) => {
      if (item.id.client !== doc.clientID || !(item instanceof Y.Item) || !(item.content instanceof Y.ContentString)) return
      if (item.content.str.trim() && isText(item.parent) && item.parent._item?.deleted && !isKnown(item)) texts.add(item.parent)
    })
    // Before the editor shows the change.
    const gone = [...texts].map((text): Gone => {
      const top = topOf(text as unknown as Type)
      const inBlock = caretIn(text.parent as Type)
      const caret = inBlock === null ? null : { inTop: caretIn(top) ?? inBlock, inBlock }
      return { pieces: readPieces(text, transaction, isKnown), top, shown: shownOf(top), caret }
    })
    if (!gone.length) return
    doc.once('afterTransaction', () => {
      const back = new Set<Type>()
      const carets = doc.transact(() => gone.map((one) => putBack(one, transaction, { schema: view.state.schema, back })), 'brought back')
      const caret = carets.find((one) => one !== null)
      if (caret) queueMicrotask(() => goTo(caret))
    })
  }
  doc.on('beforeObserverCalls', look)
  return () => doc.off('beforeObserverCalls', look)
}

export const writtenParagraphs = (doc: Y.Doc) =>
  Extension.create({
    name: 'writtenParagraphs',
    addProseMirrorPlugins: () => [
      new Plugin({
        key: new PluginKey('writtenParagraphs'),
        view(view) {
          const steps = yUndoPluginKey.getState(view.state)?.undoManager
          const ends = [follow(doc, view), steps && followBroughtBack(doc, steps)]
          return { destroy: () => ends.forEach((end) => void end?.()) }
        },
      }),
    ],
  })
