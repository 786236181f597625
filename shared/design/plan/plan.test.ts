import { expect, test } from 'vitest'
import type { Measure } from '../flow/types.ts'
import { findDesignSize } from '../sizes.ts'
import type { DesignText, DesignTextBlock } from '../text.ts'
import type { DesignBody } from '../types.ts'
import { adviseLayout, pickPullQuote } from './advice.ts'
import { buildDesignFromPlan, planDesign } from './build.ts'
import { findLook, LAYOUT_STYLES } from './looks.ts'

const measure: Measure = (text, font) => text.length * 0.5 * Number(/([\d.]+)px/.exec(font)?.[1] ?? 16)
const size = findDesignSize('a4-portrait') as { w: number; h: number; category: string }
const words = (count: number, from = 0) => Array.from({ length: count }, (_, at) => `word${from + at}`).join(' ')
const paragraphs = (count: number, each = 60): DesignTextBlock[] =>
  Array.from({ length: count }, (_, at) => ({ kind: 'paragraph', text: `${words(each, at * each)}.` }))
const copy = (blocks: DesignTextBlock[]): DesignText => ({ blocks: [{ kind: 'title', text: 'The kiln letter' }, ...blocks] })
const shownText = ({ pages }: DesignBody) =>
  pages
    .flatMap(({ elements }) => elements.flatMap((element) => ('flowLines' in element ? (element.flowLines ?? []) : [])))
    .map(({ dropCap, text }) => (dropCap?.text ?? '') + text)
    .join(' ')

test('every look shows the whole text, on as many pages as it needs', () => {
  const content = copy([...paragraphs(30), { kind: 'image', src: 'zv-file://pot' }, ...paragraphs(10)])
  for (const style of LAYOUT_STYLES) {
    const { body, overset, pages } = buildDesignFromPlan({ content, size, style, measure, maxPages: 24 })
    const wanted = content.blocks.flatMap((block) => (block.kind === 'paragraph' ? block.text : [])).join(' ')
    expect({ style: style.id, overset, isWhole: shownText(body) === wanted }).toEqual({ style: style.id, overset: false, isWhole: true })
    expect(pages).toBe(body.pages.length)
    // One page fewer would not have done, and the last one is used.
    expect(buildDesignFromPlan({ content, size, style, measure, maxPages: pages - 1 })).toMatchObject({ overset: true })
    expect(body.pages.map(({ masterId }) => masterId)).toEqual([null, ...Array(pages - 1).fill(undefined)])
  }
})

test('a second title and a subtitle without a title stay in the text', () => {
  const [second, own] = [{ kind: 'title', text: 'Opening hours' } as const, { kind: 'subtitle', text: 'Ten to five' } as const]
  const textOf = (content: DesignText) => shownText(buildDesignFromPlan({ content, size, measure, maxPages: 2 }).body)
  expect(textOf(copy([own, ...paragraphs(1, 2), second]))).toBe('word0 word1. Opening hours')
  expect(textOf({ blocks: [own, ...paragraphs(1, 2)] })).toBe('Ten to five word0 word1.')
})

test('the footnote of a title is marked in the text, and nowhere else', () => {
  const long = `${Array.from({ length: 60 }, (_, at) => `word${at}`).join(' ')}. The kiln was built here in the spring of 1912[^b] by two sisters.`
  const note = (id: string) => ({ kind: 'footnote', id, text: `Note ${id}` }) as const
  const content: DesignText = { blocks: [{ kind: 'title', text: 'Kilns[^a]' }, { kind: 'paragraph', text: long }, note('a'), note('b')] }
  for (const style of LAYOUT_STYLES) {
    const { body } = buildDesignFromPlan({ content, size, style, measure, maxPages: 4 })
    expect(JSON.stringify([body.pages, body.masters])).not.toContain('[^')
    expect(shownText(body)).toContain('Note a')
  }
})

test('what is left over after the last page is told', () => {
  const { body, overset, pages } = buildDesignFromPlan({ content: copy(paragraphs(60)), size, measure, maxPages: 2 })
  const frames = body.pages.flatMap(({ elements }) => elements.filter((element) => 'storyId' in element))
  expect([pages, overset]).toEqual([2, true])
  expect(frames.map((frame) => 'overset' in frame && frame.overset)).toEqual([false, false, false, true])
})

test('the text stands as it was when the design is laid out again', async () => {
  const { reflowStories } = await import('../flow/reflow.ts')
  const style = findLook('editorial')
  const { body } = buildDesignFromPlan({ content: copy(paragraphs(12)), size, measure, maxPages: 24, ...(style && { style }) })
  // A new function that measures: nothing is remembered, as after a new start.
  expect(shownText(reflowStories(structuredClone(body), (text, font) => measure(text, font)))).toBe(shownText(body))
  expect(reflowStories(body, measure)).toBe(body)
})

test('a long text is laid out in small steps', () => {
  const steps = [...planDesign({ content: copy(paragraphs(200)), size, measure, maxPages: 24 })]
  expect(steps.length).toBeGreaterThan(10)
})

test.each([
  [copy(paragraphs(3)), 'report'],
  [copy([...paragraphs(6), { kind: 'image', src: 'a' }, { kind: 'image', src: 'b' }]), 'magazine'],
  [copy(paragraphs(51)), 'booklet'],
  [copy(paragraphs(10)), 'editorial'],
])('the look that suits a text %#', (content, styleId) => {
  expect(adviseLayout(content).styleId).toBe(styleId)
})

test('a sentence that can stand alone is lifted out', () => {
  const good = 'By the third evening the wall of a cup stands up by itself.'
  expect(pickPullQuote(`Yes. ${good} Then tea.`)).toBe(good)
  expect(pickPullQuote('Yes. No. Perhaps so.')).toBeUndefined()
})
