// Which look suits a text, and which of its sentences are worth lifting out.
import { type DesignText, designTextStats } from '../text.ts'

export interface LayoutPlan {
  styleId: string
  /** Instead of those of the look. */
  columns?: number
  /** Indexes of the paragraphs that a sentence is lifted out of. */
  pullQuoteBlocks?: readonly number[]
  /** One sentence for the author. */
  reason?: string
  /** By the index of its block, how wide a picture stands: over all columns, over two, or in one. */
  imageScale?: Readonly<Record<number, 'full' | 'half' | 'column'>>
}
export type LayoutAdvice = Required<Pick<LayoutPlan, 'styleId' | 'pullQuoteBlocks' | 'reason'>>

/** Characters; a shorter one is not worth repeating a sentence of. */
export const LONG_PARAGRAPH = 320
const MOST_PULL_QUOTES = 3

const countWords = (text: string) => text.split(/\s+/).filter(Boolean).length
const SENTENCE_END = /(?<=[.!?])\s+(?=[A-Z"'“‘])/

/** The sentence whose length is nearest to the middle of that range. */
export function pickPullQuote(text: string, { minWords = 8, maxWords = 28 } = {}): string | undefined {
  const middle = (minWords + maxWords) / 2
  let best: { sentence: string; off: number } | undefined
  for (const sentence of text.split(SENTENCE_END).map((one) => one.trim())) {
    const words = countWords(sentence)
    const off = Math.abs(words - middle)
    if (words >= minWords && words <= maxWords && (!best || off < best.off)) best = { sentence, off }
  }
  return best?.sentence
}

export function adviseLayout(content: DesignText): LayoutAdvice {
  const { words, headings, paragraphs, images, lists } = designTextStats(content)
  const rules: readonly [holds: boolean, styleId: string, reason: string][] = [
    [words < 220, 'report', 'Short copy reads better in one wide column than in narrow ones.'],
    [headings >= Math.max(3, paragraphs / 4), 'report', 'Frequent headings need a single column so each section stays clear.'],
    [images >= 2 && words < 1400, 'magazine', 'Several images with moderate copy suit a denser, picture-led grid.'],
    [words > 3000, 'booklet', 'At this length a booklet with facing pages is the comfortable read.'],
    [lists >= 3, 'newsletter', 'List-heavy copy fits a compact two-column newsletter.'],
  ]
  const [, styleId = 'editorial', reason = 'Two columns suit a continuous piece of this length.'] = rules.find(([holds]) => holds) ?? []
  const pullQuoteBlocks = content.blocks.flatMap((block, index) =>
    block.kind === 'paragraph' && block.text.length > LONG_PARAGRAPH && pickPullQuote(block.text) ? index : [],
  )
  return { styleId, reason, pullQuoteBlocks: pullQuoteBlocks.slice(0, MOST_PULL_QUOTES) }
}
