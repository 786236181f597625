// Where a passage stands in a document, when it is known only as plain words that a search has cut out of it.
import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { sentencesOf } from '../lib/sentences.ts'

const WINDOWS = [10, 6, 4, 2]

/** Windows of so many words, those from the middle first: what was searched for stands there. */
function* windowsOf(words: readonly string[], size: number): Generator<readonly string[]> {
  const last = words.length - size
  const middle = Math.floor(last / 2)
  for (let step = 0; step <= Math.ceil(last / 2); step++) {
    if (middle + step <= last) yield words.slice(middle + step, middle + step + size)
    if (step && middle - step >= 0) yield words.slice(middle - step, middle - step + size)
  }
}
const patternOf = (words: readonly string[]) =>
  new RegExp(words.map((word) => word.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')).join('\\s+'), 'i')

interface Place {
  from: number
  to: number
}
interface Block {
  at: number
  text: string
}

const FIGURE = 3
const wordsOf = (text: string) => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+(?:[.,'’-][\p{L}\p{N}]+)*/gu))
const weightOf = (word: string) => (/\d/.test(word) ? FIGURE : word.length > 3 ? 1 : 0)

/** The sentence that has most in common with what is said of the text; a figure counts as much as three words. */
function findClaim(blocks: readonly Block[], claim: string): Place | null {
  const wanted = wordsOf(claim)
  let best: Place | null = null
  let most = FIGURE - 1
  for (const { at, text } of blocks)
    for (const { index, segment } of sentencesOf(text)) {
      const common = [...wordsOf(segment)].filter((word) => wanted.has(word)).reduce((sum, word) => sum + weightOf(word), 0)
      if (common <= most) continue
      most = common
      best = { from: at + index, to: at + index + segment.trimEnd().length }
    }
  return best
}

export function findPassage(doc: Node, passage: string, claim = ''): Place | null {
  const words = passage.replaceAll('…', ' ').split(/\s+/).filter(Boolean)
  const blocks: Block[] = []
  doc.descendants((node, at) => {
    // One character for each place, so that the two count alike.
    if (node.isTextblock) blocks.push({ at: at + 1, text: node.textBetween(0, node.content.size, undefined, '\ufffc') })
    return !node.isTextblock
  })
  const claimed = claim && findClaim(blocks, claim)
  if (claimed) return claimed
  let first: Place | null = null
  for (const size of WINDOWS.map((wanted) => Math.min(wanted, words.length))) {
    if (!size) return null
    for (const some of windowsOf(words, size)) {
      const pattern = patternOf(some)
      const places = blocks.flatMap(({ at, text }): Place[] => {
        const found = pattern.exec(text)
        return found ? [{ from: at + found.index, to: at + found.index + found[0].length }] : []
      })
      // Words that stand in several places lead to the wrong one.
      if (places.length === 1) return places[0] ?? null
      first ??= places[0] ?? null
    }
    if (first) return first
  }
  return null
}

export function showPassage(editor: Editor, place: Place): void {
  editor.chain().setTextSelection(place).focus(undefined, { scrollIntoView: false }).run()
  const { node } = editor.view.domAtPos(place.from)
  const element = node instanceof HTMLElement ? node : node.parentElement
  element?.scrollIntoView({ block: 'center' })
}
