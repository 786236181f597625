// A story as plain text that can be typed, and back. What was not touched keeps its block: pictures, styles and subtitles have no signs.

import { blockMarkdown } from '../interchange.ts'
import { type DesignText, type DesignTextBlock, parsePlainText } from '../text.ts'
import { isTextBlock } from './places.ts'

/** A piece between two empty lines, and what it stands for. */
export interface SourcePiece {
  text: string
  blocks: DesignTextBlock[]
}

/** Headings are written as they are read; a subtitle has no sign of its own. */
function signsOf(block: DesignTextBlock): string {
  if (block.kind === 'heading') return `${'#'.repeat(block.level + 1)} ${block.text}`
  return block.kind === 'subtitle' ? block.text : blockMarkdown(block)
}

export function sourcePieces({ blocks }: DesignText): SourcePiece[] {
  const pieces: SourcePiece[] = []
  for (const block of blocks) {
    const text = signsOf(block)
    const last = pieces.at(-1)
    // An empty paragraph cannot be told from the lines around it, so it goes with the one above.
    if (!text && last) last.blocks.push(block)
    else pieces.push({ text, blocks: [block] })
  }
  return pieces
}
export const sourceText = (pieces: readonly SourcePiece[]): string => pieces.map(({ text }) => text).join('\n\n')

const markOf = (text: string) => /^(?:#{1,6}\s|[-*•]\s|\d+[.)]\s|>|\[\^[\w-]+\]:)/.exec(text.trimStart())?.[0].replace(/\d+/, '1') ?? ''

const numberOf = (text = '') => /^\s*(\d+)[.)]\s/.exec(text)?.[1]
/** Whoever takes a line out of a counted list, or puts one in between, need not count anew. */
function recounted(text: string, { text: old, blocks: [list] }: SourcePiece): string {
  const isSame = list?.kind === 'list' && list.ordered && (list.items.length > 1 || numberOf(text) === numberOf(old))
  return isSame ? text.replace(/^(\s*)\d+(?=[.)]\s)/gm, (_, indent: string) => `${indent}1`) : text
}

/** A piece whose sign stayed is what it was, with other words. */
function readPiece(text: string, before: SourcePiece | undefined): SourcePiece {
  const { blocks } = parsePlainText(before ? recounted(text, before) : text, { firstLineIsTitle: false })
  const [block, more] = blocks
  const [old, second] = before?.blocks ?? []
  if (!block || more || !old || second || markOf(text) !== markOf(before?.text ?? '')) return { text, blocks }
  if (block.kind === 'quote') return { text, blocks: [{ ...block, ...('styleId' in old && old.styleId && { styleId: old.styleId }) }] }
  // Until now there was the sign alone, which is no heading yet.
  if (old.kind === 'paragraph' && /^#+$/.test(old.text)) return { text, blocks }
  if (isTextBlock(block) && isTextBlock(old)) return { text, blocks: [{ ...old, text: block.text }] }
  if (block.kind === 'list' && old.kind === 'list') return { text, blocks: [{ ...old, items: block.items }] }
  return { text, blocks }
}

/** `before`: what the text was until now. */
export function readSource(text: string, before: readonly SourcePiece[]): SourcePiece[] {
  const texts = text.split(/\n{2,}/)
  let head = 0
  while (head < Math.min(texts.length, before.length) && texts[head] === before[head]?.text) head++
  let tail = 0
  while (tail < Math.min(texts.length, before.length) - head && texts.at(-1 - tail) === before.at(-1 - tail)?.text) tail++
  return texts.map((own, at) => {
    if (at < head) return before[at] as SourcePiece
    if (at >= texts.length - tail) return before[before.length - (texts.length - at)] as SourcePiece
    return readPiece(own, at < before.length - tail ? before[at] : undefined)
  })
}
export const storyOfPieces = (pieces: readonly SourcePiece[]): DesignText => ({ blocks: pieces.flatMap(({ blocks }) => blocks) })
