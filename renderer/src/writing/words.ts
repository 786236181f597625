// Counts the words of a text, a moment after the typing has paused.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { useEffect, useState } from 'react'

export const textOf = (doc: Node): string => doc.textBetween(0, doc.content.size, '\n')

export function countWords(text: string): number {
  const words = text.trim()
  return words ? words.split(/\s+/).length : 0
}

const PAUSE = 300

export function useWordCount(editor: Editor): number {
  const [count, setCount] = useState(() => countWords(textOf(editor.state.doc)))
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const later = () => {
      clearTimeout(timer)
      timer = setTimeout(() => !editor.isDestroyed && setCount(countWords(textOf(editor.state.doc))), PAUSE)
    }
    editor.on('update', later)
    return () => {
      clearTimeout(timer)
      editor.off('update', later)
    }
  }, [editor])
  return count
}

/** "221 words · 1 min read" */
export function readingTime(words: number): string {
  if (!words) return 'Empty document'
  const minutes = Math.max(1, Math.round(words / 220))
  return `${words.toLocaleString()} word${words === 1 ? '' : 's'} · ${minutes} min read`
}
