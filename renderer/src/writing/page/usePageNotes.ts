// The footnotes of each page, for its foot.
import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { pageFinder, watchPages } from '../extensions/pagination.ts'

/** By the number of the page, from 1 on. */
export type PageNotes = ReadonlyMap<number, readonly string[]>
const NONE: PageNotes = new Map()

function notesOf(editor: Editor): PageNotes {
  const notes = new Map<number, string[]>()
  const pageOf = pageFinder(editor)
  let count = 0
  editor.state.doc.descendants((node, at) => {
    if (node.type.name !== 'footnote') return
    count++
    const page = pageOf?.(at)
    if (page) notes.set(page, [...(notes.get(page) ?? []), `[${count}] ${node.attrs.text ?? ''}`])
  })
  return notes.size ? notes : NONE
}

export function usePageNotes(editor: Editor): PageNotes {
  const [notes, setNotes] = useState(NONE)
  useEffect(() => {
    const read = () => !editor.isDestroyed && setNotes(notesOf(editor))
    read()
    return watchPages(editor, read)
  }, [editor])
  return notes
}
