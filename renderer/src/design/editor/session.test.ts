import { afterEach, expect, test, vi } from 'vitest'
import { newDesignBody, normalizeDesignBody } from '../../../../shared/design/body.ts'
import { duplicatePage } from '../../../../shared/design/pageList.ts'
import type { DesignBody, DesignElement } from '../../../../shared/design/types.ts'
import { DEFAULT_BRAND_KIT } from '../../../../shared/records/document.ts'
import { addElement, nudge, removeSelection } from '../../elements/index.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { copyFromDesign, pasteEvent, pasteLastCopy, pourText, readStory } from './clipboard.ts'
import { buildDesignCommands } from './commands.ts'
import { exportDesignFile } from './files.ts'
import { keptDesigns, recallDesign } from './keptSteps.ts'
import { insertPageNumberFrame, placeDesignElement, refreshLogo, wayInSight } from './place.ts'
import { readCustomSize } from './StartMenu.tsx'
import { DesignSession } from './session.ts'

afterEach(() => localStorage.clear())

const shape = (id: string, more: Partial<DesignElement> = {}): DesignElement =>
  ({ id, type: 'shape', shape: 'rect', x: 0, y: 0, w: 50, h: 50, z: 1, ...more }) as DesignElement
function open(elements: DesignElement[] = [], { readOnly = false, pages = 2 } = {}) {
  const onChange = vi.fn<(design: DesignBody) => void>()
  const blank = newDesignBody({ w: 800, h: 600, category: 'custom' }, pages)
  const [first, ...rest] = blank.pages
  const design = { ...blank, elements, pages: [{ ...(first as DesignBody['pages'][number]), elements }, ...rest] }
  return { session: new DesignSession(design, { readOnly, onChange }), onChange }
}
function nudgeTo(session: DesignSession, x: number): void {
  session.select(['a'])
  nudge(session, x, 0)
}
const boxes = (session: DesignSession) => session.elements.map(({ type, x, y, w, h }) => [type, x, y, w, h].join(' '))

test('new things are as large as the page asks for, and lie on a layer that can be seen', () => {
  const { session } = open()
  for (const kind of ['text', 'line', 'ellipse', 'nothing']) placeDesignElement(session, kind)
  expect(boxes(session)).toEqual(['text 80 60 640 112', 'line 160 300 480 0', 'shape 240 180 240 240'])
  session.changeDesign((design) => ({
    ...design,
    layers: [
      { id: 'base', name: 'Layer 1', visible: true, locked: true },
      { id: 'top', name: 'Layer 2', visible: true, locked: false },
    ],
  }))
  placeDesignElement(session, 'rect')
  expect(session.single).toMatchObject({ layerId: 'top' })
})

test('turning a page is no step, but undo shows the page it changes', () => {
  const { session, onChange } = open([shape('a')])
  session.select(['a'])
  nudge(session, 10, 0)
  session.endRun()
  session.goTo(1)
  expect(onChange).toHaveBeenCalledTimes(1)
  expect(session.state.selected.size).toBe(0)
  session.undo()
  expect([session.design.activePage, session.elements[0]?.x]).toEqual([0, 0])
  expect(session.design.elements).toBe(session.design.pages[0]?.elements)
  session.redo()
  expect(session.elements[0]?.x).toBe(10)
  expect(session.state.canRedo).toBe(false)
  session.changeDesign((design) => duplicatePage(design, 0))
  session.undo()
  expect([session.design.activePage, session.design.pages.length]).toEqual([0, 2])
})

test('undo shows the page it changes also once somebody else has changed another', () => {
  const { session } = open([shape('a')])
  for (const x of [10, 20]) {
    nudgeTo(session, x)
    session.endRun()
  }
  session.goTo(1)
  const { pages } = session.design
  const theirs = { ...pages[1], elements: [shape('theirs')] } as (typeof pages)[number]
  session.takeStored({ ...session.design, pages: pages.with(1, theirs) })
  for (const x of [10, 0]) {
    session.goTo(1)
    session.undo()
    expect([session.design.activePage, session.elements.map(({ id }) => id), session.elements[0]?.x]).toEqual([0, ['a'], x])
  }
  expect(session.design.pages[1]?.elements).toEqual(theirs.elements)
})

test('whoever comes back to a design can still undo, unless somebody else has changed it', () => {
  const { session } = open([shape('a')])
  nudgeTo(session, 10)
  session.goTo(1)
  keptDesigns.keep('d', session.memory)
  const stored = normalizeDesignBody(JSON.parse(JSON.stringify(session.design)))
  const memory = recallDesign('d', stored)
  const next = new DesignSession(stored, { readOnly: false, onChange: () => {}, history: memory?.history })
  next.undo()
  expect(next.elements[0]?.x).toBe(0)
  expect(recallDesign('d', { ...stored, bleed: 9 })).toBeUndefined()
})

test('what is done on a master stands on the master, and its numbers count the pages', () => {
  const { session } = open([shape('a')])
  insertPageNumberFrame(session)
  expect(session.state.notice).toContain('Placed on this page only')
  session.editMaster('master-1')
  insertPageNumberFrame(session)
  addElement(session, { type: 'shape', shape: 'rect', x: 0, y: 0, w: 9, h: 9 })
  expect(session.design.masters?.[0]?.elements).toHaveLength(2)
  expect(JSON.stringify(session.design.masters)).toContain('{#}')
  session.editMaster(null)
  expect(session.elements).toHaveLength(2)
})

test('frames that go take a story along only with the last of them; copies have their own', () => {
  const { session } = open()
  pourText(session, { blocks: [{ kind: 'paragraph', text: 'Words that are kept.' }] })
  const frame = session.elements[0]?.id ?? ''
  session.select([frame])
  copyFromDesign(session)
  pasteLastCopy(session)
  expect(Object.keys(session.design.stories ?? {})).toHaveLength(2)
  removeSelection(session)
  expect(Object.keys(session.design.stories ?? {})).toHaveLength(1)
  session.undo()
  expect(Object.keys(session.design.stories ?? {})).toHaveLength(2)
})

test('the letter that began the writing stands in the story, and goes with the next ones', () => {
  const { session } = open()
  pourText(session, { blocks: [{ kind: 'paragraph', text: 'of the lake' }] })
  const [storyId = ''] = Object.keys(session.design.stories ?? {})
  session.editStory(storyId, { block: 0, offset: 0 }, 'M')
  expect(session.storyOf(storyId).blocks).toMatchObject([{ text: 'Mof the lake' }])
  expect(session.state.story?.selection.focus.offset).toBe(1)
})

test('an opened story is laid out with the brand kit that came meanwhile, and again only for another one', async () => {
  const { session: writer } = open()
  pourText(writer, { blocks: [{ kind: 'paragraph', text: 'Words that are kept.' }] })
  const withoutLines = JSON.stringify(writer.design, (key, value) => (key === 'flowLines' ? undefined : value))
  const onChange = vi.fn<(design: DesignBody) => void>()
  const session = new DesignSession(normalizeDesignBody(JSON.parse(withoutLines)), { readOnly: false, onChange })
  const end = session.begin()
  const kit = (fontBody: string) => session.setKit({ ...DEFAULT_BRAND_KIT, fontBody })
  const lines = () => JSON.stringify(session.elements[0])
  kit('Georgia')
  await vi.waitFor(() => expect(lines()).toContain('Georgia'))
  kit('Georgia')
  expect(onChange).toHaveBeenCalledTimes(1)
  kit('Verdana')
  await vi.waitFor(() => expect(lines()).toContain('Verdana'))
  end()
})

test('commands say why they are off, and nothing of a read-only design can be changed', () => {
  const commands = ({ session }: ReturnType<typeof open>) => buildDesignCommands({ session, exportFile: () => undefined })
  const reasons = (all: ReturnType<typeof commands>, ...ids: string[]) => ids.map((id) => all.get(`ds-${id}`)?.reason?.())
  const made = open([shape('a'), shape('b')])
  made.session.select(['a'])
  expect(reasons(commands(made), 'al', 'dh', 'bold', 'link-frames', 'unlink-frame', 'delete')).toEqual([
    'Select two or more things.',
    'Select three or more things.',
    'Select a text frame first.',
    'Select two or more text frames.',
    'Select a frame in a story.',
    undefined,
  ])
  const closed = open([shape('a')], { readOnly: true })
  closed.session.select(['a'])
  const all = commands(closed)
  for (const command of all.values()) if (command.enabled?.() === false) expect(command.reason?.()).toBeTruthy()
  nudge(closed.session, 5, 5)
  expect([closed.onChange.mock.calls.length, all.get('ds-delete')?.enabled?.(), all.get('ds-copy')?.enabled?.()]).toEqual([0, false, true])
})

test.each([
  [['210', '297'], 'mm', null, { w: 794, h: 1123 }],
  [['11', '8,5'], 'in', 'portrait', { w: 816, h: 1056 }],
  [['16', '10000'], 'px', 'landscape', { w: 10_000, h: 16 }],
  [['15', '100'], 'px', null, null],
  [['', '100'], 'px', null, null],
  [['20000', '100'], 'px', null, null],
] as const)('a page of %j %s', (sides, unit, turn, size) => expect(readCustomSize(sides, unit, turn)).toEqual(size))

test('words that a template has brought give way to what is typed, until they are one’s own', () => {
  const { session } = open()
  const line = (text: string) => shape('line', { type: 'text', paragraphs: [{ runs: [{ text }] }] })
  const words = ['A course for people who have never touched a wheel', 'A course for people who have touched a wheel']
  expect(words.map((text) => session.hasTemplateWords(line(text)))).toEqual([true, false])
})

test('the lines of a copied address stay apart', async () => {
  const lines = ['12 Kiln Lane', 'Second door on the left.', 'Open daily from nine.']
  const read = async (html: string) => (await readStory({ text: lines.join('\n'), html, pictures: [] })).blocks
  expect(await read(`<div>${lines.join('<br>')}</div>`)).toHaveLength(3)
  expect(await read('')).toHaveLength(1)
})

test('a long text that is pasted without its pictures says so', async () => {
  const { session } = open()
  const text = 'The kiln is warm. '.repeat(30)
  const html = `<p>${text}</p><img src="zv-file://kiln"><p>${text}</p>`
  const data = new DataTransfer()
  data.setData('text/plain', text)
  data.setData('text/html', html)
  pasteEvent(session, data)
  await vi.waitFor(() => expect(session.state.notice).toMatch(/^Your text runs through .* Pictures are left out\.$/))
})

test('a file that lacks the end of a story says so', async () => {
  answerCalls({ design: { export: () => ({ ok: true, path: '/news.pdf' }) } })
  const { session } = open()
  pourText(session, { blocks: [{ kind: 'paragraph', text: 'Thank you all.' }] })
  await exportDesignFile(session, 'News', 'pdf')
  expect(session.state.notice).toBe('Saved /news.pdf')
  session.changeElements((elements) => elements.map((one) => ({ ...one, h: 4 })))
  await exportDesignFile(session, 'News', 'pdf')
  expect(session.state.notice).toContain('The end of a story is missing')
})

test('a page is numbered once, and clear of the knife', () => {
  const { session } = open()
  insertPageNumberFrame(session)
  insertPageNumberFrame(session)
  const [number, ...others] = session.elements
  expect(others).toEqual([])
  expect((number?.y ?? 0) + (number?.h ?? 0)).toBeLessThanOrEqual(600 - 12)
})

test('a new logo takes the place of the old one on every page', async () => {
  answerCalls({ files: { ingestBuffer: () => ({ id: 'new-logo-file' }) as never } })
  vi.stubGlobal(
    'Image',
    class {
      onload = () => undefined
      naturalWidth = 200
      naturalHeight = 100
      set src(_: string) {
        queueMicrotask(this.onload)
      }
    },
  )
  const logo = (id: string) =>
    ({
      id,
      type: 'image',
      src: 'zv-file://old',
      logo: 1,
      crop: { l: 0.1, t: 0, r: 0, b: 0 },
      x: 5,
      y: 5,
      w: 90,
      h: 60,
      z: 1,
    }) as DesignElement
  const { session, onChange } = open([logo('a'), shape('b')])
  session.changeDesign((design) => ({ ...design, masters: [{ id: 'm', name: 'Master A', elements: [logo('c')] }] }))
  session.setKit({ ...DEFAULT_BRAND_KIT, logoUrl: 'data:image/png;base64,AAAA' })
  await refreshLogo(session)
  const shown = { src: 'zv-file://new-logo-file', fit: 'contain', naturalW: 200, x: 5, w: 90, h: 60 }
  expect(session.all.filter(({ type }) => type === 'image')).toMatchObject([shown, shown])
  const steps = onChange.mock.calls.length
  await refreshLogo(session)
  expect(onChange).toHaveBeenCalledTimes(steps)
  vi.unstubAllGlobals()
})

test('nothing that is moved goes below the page beside its own, and what is narrow may stand at the edge', () => {
  const box = (x: number, w: number) => ({ x, y: 0, w, h: 10 })
  const page = { width: 800, hasBefore: true, hasAfter: true }
  const two = [box(100, 100), box(600, 100)]
  expect([50, 500, -500].map((dx) => wayInSight(two, dx, page))).toEqual([50, 160, -160])
  expect(wayInSight(two, 500, { ...page, hasAfter: false })).toBe(500)
  expect([90, -700].map((dx) => wayInSight([box(700, 10)], dx, page))).toEqual([90, -700])
})
