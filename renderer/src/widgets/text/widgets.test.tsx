import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import type { ComponentType } from 'react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { noteBroughtBack, noteMadeHere } from '../../lib/stores/madeHere.ts'
import { useWidget, useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import {
  type InsertTarget,
  type OuterFrame,
  OuterFrameContext,
  type Presentation,
  PresentationContext,
} from '../../lib/widgetFrame/surroundings.ts'
import CardWidget from './CardWidget.tsx'
import { askForBrief } from './living/asking.ts'
import MarkdownWidget from './MarkdownWidget.tsx'
import NoteWidget from './NoteWidget.tsx'
import PageWidget from './PageWidget.tsx'
import StickyWidget from './StickyWidget.tsx'

const user = userEvent.setup()
// This page has no typing of its own.
document.execCommand = () => false
const stored = new Map<string, Widget>()
let core: FakeCore
let regenerate: (() => void) | undefined

beforeEach(() => {
  core = answerCalls({
    widgets: {
      update(id, patch) {
        const next = { ...(stored.get(id) as Widget), ...patch }
        stored.set(id, next)
        return next
      },
    },
    localAi: { getStatus: () => new Promise(() => {}) },
    livingPage: { regenerate: () => new Promise((done) => (regenerate = () => done({ ok: true, content: '# New', generatedAt: 5 }))) },
  })
})
afterEach(async () => {
  regenerate = undefined
  cleanup()
  await flushDrafts()
  useWidgetStore.setState({ widgets: [], deskId: null })
})

const onDesk: Presentation = { surface: 'desk', display: 'object', editable: true }

function show(Body: ComponentType<WidgetBodyProps>, given: Partial<Widget>, presentation = onDesk) {
  const widget = { id: 'w', taskId: 'd', title: '', content: '', createdAt: 0, pinned: false, parentSectionId: null, ...given } as Widget
  stored.set(widget.id, widget)
  useWidgetStore.setState({ deskId: 'd', widgets: [widget] })
  const Live = () => {
    const own = useWidget('w')
    return <PresentationContext value={presentation}>{own && <Body widget={own} />}</PresentationContext>
  }
  return render(<Live />)
}
const writes = () => core.argsOf('widgets:update').map(([, patch]) => patch)

test('a sticky reads formatted, ticks its boxes in place, and opens where it is pressed', async () => {
  show(StickyWidget, { kind: 'sticky', content: 'one\n|a|b|\n|--|--|\n|1|\n[ ] tea' })
  await user.click(screen.getByRole('button', { name: 'Mark done' }))
  expect(screen.queryByRole('textbox')).toBeNull()
  await user.click(screen.getByText('one'))
  const box = screen.getByRole<HTMLTextAreaElement>('textbox')
  expect(box.value).toBe('one\n|a|b|\n|--|--|\n|1|\n[x] tea')
  expect(document.activeElement).toBe(box)
  await user.click(screen.getByRole('button', { name: 'Bullet line' }))
  expect(box.value).toMatch(/- \[x\] tea$/)
})

test('whoever writes the mark of the next point by hand finds it there already', async () => {
  show(StickyWidget, { kind: 'sticky' })
  const box = screen.getByRole<HTMLTextAreaElement>('textbox')
  await user.type(box, '[[ ] milk{Enter}[[ ] eggs{Enter}- ham{Enter}{Enter}- [[ ] a{Enter}- [[ ] b{Enter}- [[x] c')
  expect(box.value).toBe('[ ] milk\n[ ] eggs\n[ ] ham\n- [ ] a\n- [ ] b\n- [x] c')
})

test('what is typed is written when the widget goes away, and only then when it is quick', async () => {
  const { unmount } = show(NoteWidget, { kind: 'note' })
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'last words' } })
  expect(writes()).toEqual([])
  unmount()
  expect(writes()).toEqual([{ content: 'last words' }])
})

test('Escape closes the list of mentions, and the next one leaves the text', async () => {
  show(StickyWidget, { kind: 'sticky', title: 'Kiln plan' })
  const box = screen.getByRole('textbox')
  await user.type(box, 'see @Kil')
  expect(screen.getByRole('option', { name: /Kiln plan/ })).toBeTruthy()
  await user.type(box, '{Escape}n', { skipClick: true })
  expect([screen.queryByRole('option'), document.activeElement]).toEqual([null, box])
  await user.type(box, ' @Kil{Enter}', { skipClick: true })
  expect((box as HTMLTextAreaElement).value).toMatch(/^see @Kiln @\[Kiln plan\]\(ombrix:.*\) $/)
})

test('a note emptied elsewhere opens its text box, and one that is filled there reads formatted', async () => {
  show(NoteWidget, { kind: 'note', content: 'full' })
  expect(screen.queryByRole('textbox')).toBeNull()
  await act(() => useWidgetStore.getState().update('w', { content: '' }))
  expect(screen.getByRole('textbox')).toBeTruthy()
  await act(() => useWidgetStore.getState().update('w', { content: '**full** again' }))
  expect(screen.getByText('full').localName).toBe('strong')
})

test.each([
  ['note', NoteWidget],
  ['page', PageWidget],
])('an empty %s takes the keyboard when it was made here, not when somebody else has just put it on the desk', (kind, Body) => {
  const field = () => screen.getByRole('textbox')
  noteBroughtBack('w')
  show(Body, { kind, content: '', createdAt: Date.now() })
  expect(document.activeElement).not.toBe(field())
  cleanup()
  noteMadeHere('w')
  show(Body, { kind, content: '', createdAt: Date.now() })
  expect(document.activeElement).toBe(field())
})

test('a card keeps what else stands in its content, and takes its icon away when it is chosen again', async () => {
  show(CardWidget, { kind: 'card', content: JSON.stringify({ title: 'Kiln', body: 'x', icon: '🔥', later: 1 }) })
  await user.click(screen.getByRole('button', { name: 'Card icon' }))
  await user.click(within(screen.getByRole('dialog')).getByText('🔥'))
  await user.type(screen.getByRole('textbox', { name: 'Title' }), ' 2')
  await flushDrafts()
  expect(JSON.parse(widgetById('w')?.content ?? '')).toMatchObject({ title: 'Kiln 2', icon: '', later: 1 })
  expect(widgetById('w')?.title).toBe('Kiln 2')
})

test('a page made manual while the assistant writes keeps its text; the late answer changes nothing', async () => {
  show(PageWidget, { kind: 'page', content: 'Old words', livingQuery: 'all' })
  await user.click(await screen.findByRole('button', { name: 'Regenerate now' }))
  await user.click(screen.getByRole('button', { name: /Convert to manual page/ }))
  await act(async () => regenerate?.())
  await waitFor(() => expect(widgetById('w')).toMatchObject({ content: 'Old words', livingQuery: null }))
  expect(screen.getByRole('textbox').getAttribute('contenteditable')).toBe('true')
  expect(writes()).toEqual([{ livingQuery: null }])
})

const targets: InsertTarget[] = []
const Nothing = () => null
const outer: OuterFrame = {
  Title: Nothing,
  Controls: Nothing,
  openMenu() {},
  setInsertTarget(target) {
    if (target) targets.push(target)
  },
}
const framed = (Body: ComponentType<WidgetBodyProps>) => (props: WidgetBodyProps) => (
  <OuterFrameContext value={outer}>
    <Body {...props} />
  </OuterFrameContext>
)
const FramedNote = framed(MarkdownWidget)

test('a saved piece comes into a page as it is, and into a note as far as words can say it', async () => {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const tasks = { type: 'taskList', content: [{ type: 'taskItem', attrs: { checked: true }, content: [paragraph('Clay')] }] }
  const picture = { type: 'image', attrs: { src: 'zv-file://p', alt: 'Kiln' } }
  const body = { kind: 'doc' as const, content: [tasks, picture], text: 'Clay' }
  show(framed(PageWidget), { kind: 'page', content: '' })
  await act(async () => void (await targets.at(-1)?.snippets?.insert(body)))
  await flushDrafts()
  expect(widgetById('w')?.content).toMatch(/"checked":true.*"src":"zv-file:\/\/p"/)
  cleanup()
  show(framed(NoteWidget), { kind: 'note', content: 'List' })
  let answer: unknown
  await act(async () => {
    answer = await targets.at(-1)?.snippets?.insert(body)
  })
  await flushDrafts()
  expect([widgetById('w')?.content, answer]).toEqual(['List\n[x] Clay', { ok: true, notice: 'Pictures cannot stand in plain text.' }])
})

test('what the menu pastes stands behind a text that nobody has been in', async () => {
  show(FramedNote, { kind: 'markdown', content: '# Kiln\n\n- cones' })
  await navigator.clipboard.writeText('order clay')
  await act(async () => targets.at(-1)?.onPaste?.())
  await flushDrafts()
  expect(widgetById('w')?.content.trim()).toBe('# Kiln\n\n- cones\n\norder clay')
})

test('what was written on a page comes back when making it a living one is undone', async () => {
  show(PageWidget, { kind: 'page', content: 'My words', livingQuery: null })
  act(() => askForBrief('w'))
  await user.type(screen.getByRole('textbox', { name: /summarize/ }), 'all of it{Enter}')
  await waitFor(() => expect(regenerate).toBeDefined())
  await act(async () => regenerate?.())
  await waitFor(() => expect(widgetById('w')).toMatchObject({ content: '# New', livingQuery: 'all of it' }))
  await act(() => useUndoStore.getState().undo())
  expect(widgetById('w')).toMatchObject({ content: 'My words', livingQuery: null })
})

test.each([
  ['page', PageWidget],
  ['markdown', MarkdownWidget],
] as const)('what was written on a %s and left is taken back and brought again, also where others wrote on below', async (kind, Body) => {
  useUndoStore.getState().clear()
  show(framed(Body), { kind, content: 'Old' })
  await navigator.clipboard.writeText('Mine')
  await act(async () => targets.at(-1)?.onPaste?.())
  await flushDrafts()
  cleanup()
  const written = widgetById('w')?.content ?? ''
  const page = kind === 'page' && JSON.parse(written)
  page?.content?.push({ type: 'paragraph', content: [{ type: 'text', text: 'Theirs' }] })
  await useWidgetStore.getState().update('w', { content: page ? JSON.stringify(page) : `${written}\n\nTheirs` })
  const words = () => widgetById('w')?.content.match(/Old|Mine|Theirs/g)
  await useUndoStore.getState().undo()
  expect(words()).toEqual(['Old', 'Theirs'])
  await useUndoStore.getState().redo()
  expect(words()).toEqual(['Old', 'Mine', 'Theirs'])
})

test('after what was pasted into a page is taken back there, one key too many takes nothing back on the desk', async () => {
  show(framed(PageWidget), { kind: 'page', content: 'Old' })
  const page = screen.getByRole('textbox')
  /** True when the key is left to the desk. */
  const press = () => fireEvent.keyDown(page, { key: 'z', keyCode: 90, ctrlKey: true })
  expect(press()).toBe(true)
  await navigator.clipboard.writeText('Mine')
  await act(async () => targets.at(-1)?.onPaste?.())
  // One step each for the line and its words.
  expect([press(), press(), page.textContent, press()]).toEqual([false, false, 'Old', false])
})

test('an older page that is only clicked into is not written', async () => {
  show(PageWidget, { kind: 'page', content: '- first\n- last' })
  await user.click(screen.getByText('last'))
  await flushDrafts()
  expect(writes()).toEqual([])
})

test('drawn elsewhere to be read only, nothing can be changed and nothing is written', async () => {
  for (const Body of [StickyWidget, NoteWidget, CardWidget, PageWidget]) {
    const { unmount } = show(Body, { kind: 'sticky', content: 'words' }, { surface: 'embedded', display: 'data', editable: false })
    expect(document.querySelector('textarea, [contenteditable=true], input:not([readonly])')).toBeNull()
    unmount()
  }
  expect(writes()).toEqual([])
})
