import { expect, test } from 'vitest'
import { DEFAULT_BRAND_KIT } from '../records/document.ts'
import { newDesignBody } from './body.ts'
import { contentOf, insertContent } from './copies.ts'
import { designFindRecords, locateFound, replaceDesignHits } from './find.ts'
import { reflowStories, storyFrames, storyParagraphs } from './flow/reflow.ts'
import { designTextOfNodes, toSlideElements } from './interchange.ts'
import { addLayer, deleteLayer, moveToLayer } from './layers.ts'
import { addMaster, deleteMaster } from './masters.ts'
import { deletePage, duplicatePage, spreadsOf } from './pageList.ts'
import { addSwatch, applySwatch, deleteSwatch, refreshBrandSwatches, swatchesOf, swatchUses } from './swatches.ts'
import type { DesignText } from './text.ts'
import { addStoryPage, linkFrames, pourStory, unlinkFrame } from './threads.ts'
import type { DesignBody, DesignElement } from './types.ts'

const measure = (text: string, font: string) => text.length * (Number(/([\d.]+)px/.exec(font)?.[1]) / 2)
const reflow = (design: DesignBody) => reflowStories(design, measure)
const blank = (pages = 1) => newDesignBody({ w: 600, h: 400, category: 'publication' }, pages)
const words = (count: number): DesignText => ({
  blocks: Array.from({ length: count }, (_, at) => ({ kind: 'paragraph', text: `Paragraph ${at + 1} says a few words about clay.` })),
})
const loose = (id: string, x: number, text: string): DesignElement => ({
  ...{ id, type: 'text', x, y: 20, w: 200, h: 100, z: 1 },
  paragraphs: [{ runs: [{ text }] }],
})
const withElements = (design: DesignBody, elements: DesignElement[]): DesignBody => ({
  ...design,
  elements,
  pages: design.pages.with(0, { ...(design.pages[0] as DesignBody['pages'][number]), elements }),
})
const shownWords = (design: DesignBody, storyId: string) =>
  storyFrames(design, storyId)
    .flatMap(({ element }) => (element.flowLines ?? []).map(({ text }) => text))
    .join(' ')

test('a pasted text fills the columns of the empty pages and as many more as it needs', () => {
  const empty = { ...blank(3), columns: { count: 2, gutter: 16 } }
  const taken = {
    ...empty,
    pages: empty.pages.with(1, { ...(empty.pages[1] as DesignBody['pages'][number]), elements: [loose('a', 0, 'Here first')] }),
  }
  const { design, storyId } = pourStory(taken, words(90), reflow)
  expect(storyFrames(design, storyId).some(({ element }) => element.overset)).toBe(false)
  expect(shownWords(design, storyId)).toMatch(/^Paragraph 1 .* Paragraph 90 says a few words about clay\.$/)
  expect(design.pages.find(({ elements }) => elements.some(({ id }) => id === 'a'))?.elements).toHaveLength(1)
  expect(new Set(design.pages.map(({ id }) => id)).size).toBe(design.pages.length)
  expect(design.elements).toBe(design.pages[design.activePage]?.elements)
})

test('linked frames share their words, and one that is set loose keeps those it showed', () => {
  const given = withElements(blank(), [loose('b', 300, 'Second column.'), loose('a', 20, 'First column.'), loose('c', 20, 'Your text')])
  const linked = reflow(linkFrames(given, new Set(['a', 'b'])))
  const [storyId = ''] = Object.keys(linked.stories ?? {})
  expect(storyFrames(linked, storyId).map(({ element }) => element.id)).toEqual(['a', 'b'])
  expect(linked.stories?.[storyId]?.blocks.map((block) => 'text' in block && block.text)).toEqual(['First column.', 'Second column.'])
  const long = reflow({ ...linked, stories: { [storyId]: words(9) } })
  const free = reflow(unlinkFrame(long, 'b'))
  const kept = free.elements.find(({ id }) => id === 'b')
  expect(JSON.stringify(kept)).toContain('says a few words about clay.')
  expect(kept).not.toHaveProperty('storyId')
  const more = reflow(addStoryPage(free, storyId))
  expect(storyFrames(more, storyId)).toHaveLength(2)
  expect(shownWords(more, storyId)).toContain('Paragraph 9')
  // With its last frame a story goes, which keeps also what it had no room for.
  const { stories, elements } = unlinkFrame(unlinkFrame(long, 'a'), 'b')
  expect([stories, JSON.stringify(elements).includes('Paragraph 9 ')]).toEqual([undefined, true])
})

test('linked words keep the size, weight and colour that somebody gave them', () => {
  const look = { fontSize: 20, bold: true, color: '#dc2626' }
  const red = { ...loose('a', 20, ''), paragraphs: [{ runs: [{ text: 'Premiere', ...look }] }, { runs: [{ text: 'Finale', ...look }] }] }
  const given = withElements(blank(), [red as DesignElement, loose('b', 300, 'Plain.')])
  const linked = reflow(linkFrames(given, new Set(['a', 'b'])))
  const [first, second, third] = storyFrames(linked, Object.keys(linked.stories ?? {})[0] ?? '').flatMap(
    ({ element }) => element.flowLines ?? [],
  )
  expect([first, second]).toMatchObject(Array(2).fill({ size: 20, bold: true, color: '#dc2626' }))
  expect(third?.color).not.toBe('#dc2626')
  expect(linked.paragraphStyles?.paragraph.filter(({ name }) => /^Style \d/.test(String(name)))).toHaveLength(1)
})

test('two stories that are joined keep the footnotes of both', () => {
  const of = (text: string): DesignText => ({
    blocks: [
      { kind: 'paragraph', text: `${text}[^1]` },
      { kind: 'footnote', id: '1', text: `Of ${text}` },
    ],
  })
  const frame = (id: string, y: number) => ({ ...loose(id, y, ''), storyId: id, storyOrder: 1 }) as DesignElement
  const design = { ...withElements(blank(), [frame('fire', 0), frame('glaze', 300)]), stories: { fire: of('Fire'), glaze: of('Glaze') } }
  const [joined] = Object.values(linkFrames(design, new Set(['fire', 'glaze'])).stories ?? {})
  expect(joined?.blocks.map((block) => ('text' in block ? block.text : ''))).toEqual(['Fire[^1]', 'Of Fire', 'Glaze[^2]', 'Of Glaze'])
})

test('a column linked beside a story takes it up before the next page does', () => {
  const { design, storyId } = pourStory(blank(2), words(90), reflow)
  const [first, second] = storyFrames(design, storyId).map(({ element }) => element.id)
  const column = { ...loose('column', 0, 'Your text'), x: 400 }
  const narrow = design.elements.map((element) => (element.id === first ? ({ ...element, w: 300 } as DesignElement) : element))
  const linked = reflow(linkFrames(withElements({ ...design, activePage: 0 }, [...narrow, column]), new Set([first ?? '', 'column'])))
  expect(storyFrames(linked, storyId).map(({ element }) => element.id)).toEqual(expect.arrayContaining([first, 'column', second]))
  expect(storyFrames(linked, storyId)[1]?.element.id).toBe('column')
  expect(shownWords(linked, storyId)).toMatch(/^Paragraph 1 .*Paragraph 2 .*Paragraph 40 /)
})

test('a copied page has its own words, and the text of the first one stays where it is', () => {
  const { design, storyId } = pourStory(blank(), words(4), reflow)
  const copied = reflow(duplicatePage(design, 0))
  expect(shownWords(copied, storyId)).toBe(shownWords(design, storyId))
  const [, second] = copied.pages
  expect(copied.activePage).toBe(1)
  expect(Object.keys(copied.stories ?? {})).toHaveLength(2)
  expect(second?.elements[0]?.id).not.toBe(design.elements[0]?.id)
  const back = deletePage(copied, 1)
  expect([back.pages.length, Object.keys(back.stories ?? {})]).toEqual([1, [storyId]])
  expect(deletePage(back, 0)).toBe(back)
})

test('a copy brings stories and colours along, but not onto a master', () => {
  const { design } = pourStory(blank(), words(2), reflow)
  const { design: colored, id } = addSwatch(design, { name: 'Glaze', color: '#112233' })
  const filled = applySwatch(colored, id, new Set([design.elements[0]?.id ?? '']), { tint: 50 })
  const content = contentOf(filled, filled.elements)
  const into = insertContent(blank(), content)
  const made = into?.design.elements[0]
  expect(into?.design.swatches?.find(({ name }) => name === 'Glaze')?.id).toBe((made as { fill: { swatchId: string } }).fill.swatchId)
  expect(shownWords(reflow(into?.design as DesignBody), Object.keys(into?.design.stories ?? {})[0] ?? '')).toContain('Paragraph 2')
  expect(insertContent(addMaster(blank()), content)).toBeNull()
  const [onSlide] = toSlideElements({ elements: filled.elements, ...(filled.stories && { stories: filled.stories }) })
  expect(onSlide).toMatchObject({ type: 'text', paragraphs: [{}, {}], fill: { type: 'solid', color: '#889199' } })
})

test('lines and paragraphs of rich text do not run into each other', () => {
  const text = (words: string) => ({ type: 'text', text: words })
  const paragraph = (...content: object[]) => ({ type: 'paragraph', content }) as never
  const address = paragraph(text('12 Kiln Lane'), { type: 'hardBreak' }, text('Open daily'))
  const quote = { type: 'blockquote', content: [paragraph(text('Clay waits.')), paragraph(text('We do not.'))] }
  expect(designTextOfNodes([address, quote]).blocks).toEqual([
    { kind: 'paragraph', text: '12 Kiln Lane' },
    { kind: 'paragraph', text: 'Open daily' },
    { kind: 'quote', text: 'Clay waits.' },
    { kind: 'quote', text: 'We do not.' },
  ])
})

test('an empty cell of a table leaves the next one in its column', () => {
  const row = (...texts: string[]) => ({
    type: 'tableRow',
    content: texts.map((text) => ({ type: 'tableCell', content: [{ type: 'paragraph', content: text ? [{ type: 'text', text }] : [] }] })),
  })
  const table = { type: 'table', content: [row('Item', '', 'In', 'Out'), row('Hall', '', '1,240.50', ''), row('Gate', '', '', '3,875.00')] }
  expect(designTextOfNodes([table as never]).blocks).toEqual(
    ['Item · In · Out', 'Hall · 1,240.50', 'Gate · – · 3,875.00'].map((text) => ({ kind: 'paragraph', text })),
  )
})

test('a document brings its footnotes, inner lists in their places, and nothing that is struck out', () => {
  const text = (words: string, ...marks: string[]) => ({ type: 'text', text: words, marks: marks.map((type) => ({ type })) })
  const node = (type: string, ...content: object[]) => ({ type, content }) as never
  const item = (words: string, ...inner: object[]) => node('listItem', node('paragraph', text(words)), ...inner)
  const note = { type: 'footnote', attrs: { text: 'Town archive.' } }
  const lists = node('orderedList', item('Carriers', node('bulletList', item('bearers'))), item('Guild'), item('Gate'))
  const price = node('paragraph', text('In 1652', 'deletion'), text('Early in 1652', 'insertion'), text(' it was sold'), note, text('.'))
  expect(designTextOfNodes([lists, price, node('paragraph', text('Gone', 'deletion'))]).blocks).toEqual([
    { kind: 'list', ordered: true, items: ['Carriers'] },
    { kind: 'list', ordered: false, items: ['bearers'] },
    { kind: 'paragraph', text: '2. Guild' },
    { kind: 'paragraph', text: '3. Gate' },
    { kind: 'paragraph', text: 'Early in 1652 it was sold[^1].' },
    { kind: 'footnote', id: '1', text: 'Town archive.' },
  ])
})

test('layers and masters that go leave their things and pages behind', () => {
  const layered = addLayer(withElements(addMaster(blank(2)), [loose('a', 0, 'A')]))
  const id = layered.layers?.at(-1)?.id ?? ''
  const moved = withElements(layered, moveToLayer(layered.elements, new Set(['a']), id))
  expect(deleteLayer(moved, id).elements[0]).not.toHaveProperty('layerId')
  expect(deleteLayer(moved, 'base')).toBe(moved)
  const used = { ...moved, pages: moved.pages.map((page) => ({ ...page, masterId: 'master-2' })) }
  const left = deleteMaster(used, 'master-2')
  expect([left.editingMasterId, left.masters?.length, left.pages.some((page) => 'masterId' in page)]).toEqual([null, 1, false])
  expect(spreadsOf({ pages: [...left.pages, ...left.pages], facing: true })).toEqual([[0], [1, 2], [3]])
})

test('swatches reach what is filled with them, and those of the brand follow it', () => {
  const shape = { id: 's', type: 'shape', shape: 'rect', x: 0, y: 0, w: 9, h: 9, z: 1 } as DesignElement
  const design = applySwatch(withElements(blank(), [shape]), 'brand-primary', new Set(['s']))
  expect(swatchUses(design).get('brand-primary')).toBe(1)
  const fresh = refreshBrandSwatches(design, { ...DEFAULT_BRAND_KIT, colorPrimary: '#aa0000' })
  expect(fresh.elements[0]).toMatchObject({ fill: { color: '#aa0000' } })
  expect(deleteSwatch(fresh, 'brand-primary')).toBe(fresh)
  expect(swatchesOf(blank())[0]?.name).toBe('Brand primary')
})

test('words are found in stories and frames, and replaced where they stand', () => {
  const { design: poured, storyId } = pourStory(
    blank(),
    { blocks: [...words(9).blocks, { kind: 'list', ordered: false, items: ['clay'] }] },
    reflow,
  )
  const design = {
    ...poured,
    pages: poured.pages.with(0, {
      ...(poured.pages[0] as DesignBody['pages'][number]),
      elements: [...(poured.pages[0]?.elements ?? []), loose('x', 0, 'more clay')],
    }),
  }
  const records = designFindRecords(design)
  const hits = records.flatMap(({ key, text }) =>
    text.includes('clay') ? { key, start: text.indexOf('clay'), end: text.indexOf('clay') + 4 } : [],
  )
  expect(hits).toHaveLength(11)
  const paragraphs = storyParagraphs(design, design.stories?.[storyId] as DesignText, design.elements[0]?.w ?? 0)
  expect(hits.map((hit) => locateFound(design, hit, () => paragraphs)?.pageIndex).sort()).toContain(0)
  const next = JSON.stringify(designFindRecords(replaceDesignHits(design, hits, 'glass')))
  expect([next.match(/glass/g)?.length, next.includes('clay')]).toEqual([11, false])
})

test('words on a master are found and replaced there', () => {
  const design = { ...blank(), masters: [{ id: 'm1', name: 'Master A', elements: [loose('foot', 0, 'Kiln letter')] }] } as DesignBody
  const [record] = designFindRecords(design)
  const hit = { key: record?.key ?? '', start: 0, end: 4 }
  expect(locateFound(design, hit, () => [])).toMatchObject({ masterId: 'm1', elementId: 'foot' })
  expect(designFindRecords(replaceDesignHits(design, [hit], 'Oven'))).toMatchObject([{ text: 'Oven letter' }])
})

test('a text that comes to a page with a title begins below it, and goes elsewhere where there is no room', () => {
  const titled = withElements(blank(2), [{ ...loose('title', 50, 'The kiln letter'), y: 40 } as DesignElement])
  const { design, storyId } = pourStory(titled, words(3), reflow)
  expect(storyFrames(design, storyId).map(({ element, page }) => [element.y, design.pages.indexOf(page)])).toEqual([[156, 0]])
  const full = withElements(blank(2), [{ ...loose('low', 50, 'At the foot'), y: 250 } as DesignElement])
  const moved = pourStory(full, words(3), reflow)
  expect(storyFrames(moved.design, moved.storyId).map(({ page }) => moved.design.pages.indexOf(page))).toEqual([1])
  expect(moved.design.activePage).toBe(1)
})

test('a text keeps clear of what the master puts at the head and the foot of its pages', () => {
  const [head, foot] = [loose('head', 20, 'Kiln letter'), { ...loose('foot', 20, '{#}'), y: 340, h: 20 } as DesignElement]
  const ground = { ...loose('ground', 0, ''), y: 0, w: 600, h: 400 } as DesignElement
  const design = { ...blank(), masters: [{ id: 'm1', name: 'Master A', elements: [head, foot, ground] }] } as DesignBody
  const poured = pourStory(design, words(60), reflow)
  const frames = storyFrames(addStoryPage(poured.design, poured.storyId), poured.storyId)
  expect(frames.length).toBeGreaterThan(2)
  for (const { element } of frames) expect([element.y, element.y + element.h]).toEqual([120, 340])
})
