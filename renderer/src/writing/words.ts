// The words of a text as somebody reads it: with the living pieces in it, without what is struck out. They are counted a moment after the
// typing has paused.
import type { Editor } from '@tiptap/core'
import { Fragment, type Node } from '@tiptap/pm/model'
import { useEffect, useState } from 'react'
import { onShownSnippet, textOfShownSnippet } from '../snippets/index.ts'

/** Only still there until somebody agrees that it goes. */
export const isStruckOut = ({ marks }: Node): boolean => marks.some(({ type }) => type.name === 'deletion')

/** The words between two places, a line for each paragraph. */
export function textBetween(doc: Pick<Node, 'nodesBetween'>, from: number, to: number): string {
  const lines: string[] = []
  const write = (words: string) => lines.push((lines.pop() ?? '') + words)
  doc.nodesBetween(from, to, (node, at) => {
    if (node.isTextblock) lines.push('')
    else if (node.type.name === 'snippetEmbed') lines.push(textOfShownSnippet(String(node.attrs.snippetId)))
    else if (node.isText && !isStruckOut(node)) write((node.text ?? '').slice(Math.max(0, from - at), to - at))
    else if (node.type.name === 'hardBreak') write('\n')
  })
  return lines.join('\n')
}

export const textOf = (doc: Node): string => textBetween(doc, 0, doc.content.size)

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
      words = countWords(textBetween(Fragment.from(block), 0, block.nodeSize))
      // What a living piece says changes without the text around it.
      if (block.type.name !== 'snippetEmbed') counted.set(block, words)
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
    const end = onShownSnippet(later)
    return () => {
      clearTimeout(timer)
      editor.off('transaction', onTransaction)
      end()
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
