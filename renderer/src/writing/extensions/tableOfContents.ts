// The headings of a document, and how contents and footnotes get into it.
import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { leaveWord } from '../../lib/richText/besideWords.ts'
import { isStruckOut } from '../words.ts'

export interface HeadingEntry {
  level: number
  text: string
  /** Where the heading begins. */
  at: number
}

const nameOf = (heading: Node): string => heading.children.map((part) => (isStruckOut(part) ? '' : part.textContent)).join('')

export function headingsOf(doc: Node): HeadingEntry[] {
  const headings: HeadingEntry[] = []
  doc.descendants((node, at) => {
    if (node.type.name === 'heading') headings.push({ level: Number(node.attrs.level) || 1, text: nameOf(node), at })
    return !node.isTextblock
  })
  return headings
}

/** Puts the cursor into the heading and shows it. */
export function goToHeading(editor: Editor, at: number) {
  editor
    .chain()
    .setTextSelection(at + 1)
    .focus(undefined, { scrollIntoView: false })
    .run()
  const dom = editor.view.nodeDOM(at)
  if (dom instanceof HTMLElement) dom.scrollIntoView({ block: 'center', behavior: 'smooth' })
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    insertParts: {
      insertTableOfContents: () => ReturnType
      insertFootnote: () => ReturnType
    }
  }
}

/** Links inside a document name the heading that they lead to: "#Opening%20day". */
export function goToNamedHeading(editor: Editor, address: string): boolean {
  let name = address.slice(1)
  try {
    name = decodeURIComponent(name)
  } catch {
    // It stands there as it was typed.
  }
  const heading = headingsOf(editor.state.doc).find(({ text }) => text.trim() === name.trim())
  if (heading) goToHeading(editor, heading.at)
  return !!heading
}

export const insertParts = Extension.create({
  name: 'insertParts',
  addCommands: () => ({
    insertTableOfContents:
      () =>
      ({ state, chain }) => {
        const items = headingsOf(state.doc).map(({ level, text }) => ({ level, text }))
        return chain()
          .command(leaveWord)
          .insertContent([{ type: 'tableOfContents', attrs: { items } }, { type: 'paragraph' }])
          .run()
      },
    insertFootnote:
      () =>
      ({ state, chain }) => {
        // Behind selected words, which it is about.
        const at = state.selection.to
        return chain()
          .insertContentAt(at, { type: 'footnote', attrs: { text: '' } })
          .setTextSelection(at + 1)
          .run()
      },
  }),
})
