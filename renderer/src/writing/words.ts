// Counts the words of a text, a moment after the typing has paused.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { useEffect, useState } from 'react'

export const textOf = (doc: Node): string => doc.textBetween(0, doc.content.size, '\n')

export function countWords(text: string): number {
  const words = text.trim()
  return words ? words.split(/\s+/).length : 0
}

/** Blocks never change: a key in a long text counts one paragraph anew. */
const counted = new WeakMap<Node, number>()

export function countWordsIn(doc: Node): number {
  let sum = 0
  doc.forEach((block) => {
    let words = counted.get(block)
    if (words === undefined) {
      words = countWords(textOf(block))
      counted.set(block, words)
    }
    sum += words
  })
  return sum
}

const PAUSE = 300

/** Null until the text has been shown, which must not wait for it. */
export function useWordCount(editor: Editor): number | null {
  const [count, setCount] = useState<number | null>(null)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const later = () => {
      clearTimeout(timer)
      timer = setTimeout(() => !editor.isDestroyed && setCount(countWordsIn(editor.state.doc)), PAUSE)
    }
    /** Others' words are no update of this editor. */
    const onTransaction = ({ transaction }: { transaction: { docChanged: boolean } }) => transaction.docChanged && later()
    later()
    editor.on('transaction', onTransaction)
    return () => {
      clearTimeout(timer)
      editor.off('transaction', onTransaction)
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
