// Rich text as the paragraphs of a text box, in the look of its slide and small enough to fit on it.
import { paragraphsOfNodes } from '../../slides/fromNodes.ts'
import type { Paragraph, SlideElement, SlideTheme } from '../../slides/types.ts'
import type { DocNode } from '../forms.ts'
import { lossesOf } from '../losses.ts'
import { tallyDocContent } from '../nodes.ts'

const TALLEST = 0.85
const SMALLEST_WORDS = 12
const LINE = 1.35
const SIGN = 0.5
const MOST_PARAGRAPHS = 40
/** What a text box shows too, or what nobody misses. */
const KEPT_MARKS = new Set(['bold', 'italic', 'underline', 'textStyle', 'insertion', 'deletion', 'comment', 'link'])

export function docNodesToSlideParagraphs(nodes: readonly DocNode[], theme: SlideTheme): { paragraphs: Paragraph[]; lossy: string[] } {
  const { images, tables, codeBlocks, marks, other } = tallyDocContent(nodes)
  const lossy = lossesOf([
    images > 0 && 'pictures',
    other.size > 0 && 'embeds',
    tables > 0 && 'tablesAsLines',
    marks.has('link') && 'linksPlain',
    (codeBlocks > 0 || [...marks].some((mark) => !KEPT_MARKS.has(mark))) && 'someStyles',
  ])
  return { paragraphs: paragraphsOfNodes(nodes, theme), lossy }
}

type TextBox = Omit<Extract<SlideElement, { type: 'text' }>, 'id' | 'z'>

export function textBoxOf(all: readonly Paragraph[], theme: SlideTheme, size: { w: number; h: number }): { box: TextBox; cut: boolean } {
  const kept = all.slice(0, MOST_PARAGRAPHS)
  const w = Math.min(960, Math.round(0.75 * size.w))
  const tallest = Math.round(TALLEST * size.h)
  const heightAt = (scale: number) =>
    kept.reduce((sum, { runs }) => {
      const type = Math.max(1, ...runs.map(({ fontSize = 0 }) => fontSize)) * scale
      const length = runs.reduce((width, { text }) => width + text.length * type * SIGN, 0)
      return sum + Math.max(1, Math.ceil(length / w)) * type * LINE
    }, 0)
  let scale = 1
  while (heightAt(scale) > tallest && theme.bodyStyle.fontSize * scale > SMALLEST_WORDS) scale -= 0.05
  const paragraphs = kept.map((paragraph) => ({
    ...paragraph,
    runs: paragraph.runs.map((run) => ({ ...run, ...(run.fontSize && { fontSize: Math.round(run.fontSize * scale) }) })),
  }))
  const h = Math.min(tallest, Math.max(40, Math.ceil(heightAt(scale))))
  return {
    box: { type: 'text', x: 0, y: 0, w, h, fontFamily: theme.fontBody, lineHeight: LINE, vAlign: 'top', paragraphs },
    cut: all.length > kept.length,
  }
}
