// Whatever arrives in a rich text from elsewhere in the application.
import type { Editor, JSONContent } from '@tiptap/core'
import type { DocNode } from '../../../../shared/interchange/forms.ts'
import { looksTabular } from '../../../../shared/interchange/textRows.ts'
import { leaveWord } from '../richText/besideWords.ts'
import { prepareTree } from '../richText/body.ts'
import { type KeptPlace, keepPlace } from '../richText/keepPlace.ts'
import { showPicture } from '../richText/showPicture.ts'
import { type ClipboardInput, inputOf, isDrawnCopy, offerOf } from './clipboardForms.ts'
import { type InsertTarget, pasteOffer } from './insertOffer.ts'

/** At the caret, at a place of the text, or where the caret was when it was kept. */
export function insertNodes(editor: Editor, nodes: readonly DocNode[], at?: number | KeptPlace): boolean {
  if (editor.isDestroyed || !editor.isEditable) return false
  const content = prepareTree({ type: 'doc', content: nodes as JSONContent[] }, editor.schema).content ?? []
  const [only] = content
  // Words alone go on in the line that they were put into.
  const isLine = content.length === 1 && only?.type === 'paragraph' && !!only.content?.length
  const given = isLine ? (only.content ?? []) : content.at(-1)?.type === 'paragraph' ? content : [...content, { type: 'paragraph' }]
  const isDone =
    typeof at === 'object'
      ? at.insert(given)
      : at === undefined
        ? (isLine ? editor.chain().focus() : editor.chain().focus().command(leaveWord)).insertContent(given).run()
        : editor.chain().focus().insertContentAt(Math.min(at, editor.state.doc.content.size), given).run()
  const picture = content.findLast(({ type }) => type === 'image')
  // A text on a desk must not move the desk.
  if (picture && !editor.view.dom.closest('[data-widget-id]')) showPicture(editor, String(picture.attrs?.src))
  return isDone
}

export const textTarget = (editor: Editor, at?: number | KeptPlace): InsertTarget<'doc'> => ({
  kind: 'doc',
  insert: ({ content }) => insertNodes(editor, content as DocNode[], at),
})

/** More of them would hold up every key. */
export const MOST_CELLS = 5000

/** Those of other programs come as a table of markup. */
export const hasManyCells = ({ own, text, html }: ClipboardInput): boolean =>
  own?.cells || !html
    ? (text.match(/[\t\n]/g)?.length ?? 0) > MOST_CELLS && (!!own?.cells || looksTabular(text))
    : (html.match(/<t[dh][\s>]/gi)?.length ?? 0) > MOST_CELLS

/** What the cells show, a line each. */
export async function pasteLines(editor: Editor, input: ClipboardInput): Promise<void> {
  const shown = (await offerOf(input)).forms.find((one) => one.kind === 'text')
  if (!editor.isDestroyed) editor.view.pasteText(shown?.value ?? input.text)
}

/** True when the copy was one that the editor's own paste would lose: shapes, slides, very large tables. Cells and texts it reads itself. */
export function takeOwnCopy(editor: Editor, data: DataTransfer | null): boolean {
  const input = data ? inputOf(data) : null
  return !!input && takeOwnInput(editor, input)
}

export function takeOwnInput(editor: Editor, input: ClipboardInput): boolean {
  if (!editor.isEditable) return false
  if (hasManyCells(input)) {
    // Reading so much markup would hold up the window by itself; its text says the same.
    if (!input.own?.cells) return editor.view.pasteText(input.text)
    void pasteLines(editor, input)
    return true
  }
  if (!isDrawnCopy(input.own)) return false
  const place = keepPlace(editor)
  void pasteOffer(offerOf(input), textTarget(editor, place)).finally(place.end)
  return true
}
