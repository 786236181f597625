import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { keepDraft } from '../../lib/drafts.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { WidgetDraft } from './draft.ts'

const field = document.createElement('textarea')
let draft: WidgetDraft<string>
let stop: (() => void)[]
const { undo, redo, clear } = useUndoStore.getState()
const stored = () => useWidgetStore.getState().widgets[0]?.content
const type = (text: string) => {
  field.focus()
  draft.set(text)
}
const leave = async () => {
  field.blur()
  await draft.flush()
}

beforeEach(() => {
  vi.useFakeTimers()
  clear()
  document.body.append(field)
  const widget = { id: 'w', taskId: 't', kind: 'note', title: 'List', content: 'Tea' } as Widget
  useWidgetStore.setState({ widgets: [widget] })
  answerCalls({ widgets: { update: async (id, patch) => ({ ...widget, ...patch, id }) as Widget } })
  draft = new WidgetDraft('w', 'Tea', { read: (text) => text, write: (text) => text, hasSteps: true })
  stop = [keepDraft('w', draft.flush), useWidgetStore.subscribe(() => draft.take(stored() ?? ''))]
})
afterEach(() => {
  for (const end of stop) end()
  field.remove()
  vi.useRealTimers()
})

test('what was typed in one go is one step, also before it is saved; a visit, a long pause and a button begin another', async () => {
  type('Tea, b')
  type('Tea, bread')
  await undo()
  expect([draft.value, stored()]).toEqual(['Tea', 'Tea'])
  await redo()
  expect(stored()).toBe('Tea, bread')

  type('Tea, bread, jam')
  await leave()
  type('Tea, bread, jam, figs')
  await vi.advanceTimersByTimeAsync(6000)
  type('Tea, bread, jam, figs, oil')
  await leave()
  draft.set('[ ] Tea')
  draft.set('[x] Tea')
  const back: (string | undefined)[] = []
  while (useUndoStore.getState().past.length) {
    await undo()
    back.push(stored())
  }
  expect(back).toEqual(['[ ] Tea', 'Tea, bread, jam, figs, oil', 'Tea, bread, jam, figs', 'Tea, bread, jam', 'Tea, bread', 'Tea'])
  while (useUndoStore.getState().future.length) await redo()
  expect([stored(), draft.value]).toEqual(['[x] Tea', '[x] Tea'])
})

test('what the field itself takes back is no step, and a text that is as before leaves none', async () => {
  type('Tea, bread')
  await vi.advanceTimersByTimeAsync(6000)
  vi.stubGlobal('event', new InputEvent('input', { inputType: 'historyUndo' }))
  draft.set('Tea')
  vi.unstubAllGlobals()
  await leave()
  expect([stored(), useUndoStore.getState().past]).toEqual(['Tea', []])
})

test('the words of others stay when mine are taken back, also those that came while I typed', async () => {
  type('Tea\nMine')
  useWidgetStore.setState(({ widgets }) => ({ widgets: widgets.map((one) => ({ ...one, content: 'Theirs\nTea' })) }))
  expect(draft.value).toBe('Theirs\nTea\nMine')
  await leave()
  await undo()
  expect([stored(), draft.value]).toEqual(['Theirs\nTea', 'Theirs\nTea'])
  await redo()
  expect(stored()).toBe('Theirs\nTea\nMine')
})

test('taken back from elsewhere, the words go where it is seen', async () => {
  type('Tea, bread')
  await leave()
  const [widget] = useWidgetStore.getState().widgets
  for (const end of stop) end()
  useWidgetStore.setState({ widgets: [] })
  const update = vi.fn(async () => widget as Widget)
  answerCalls({ widgets: { get: () => widget ?? null, update } })
  useViewStore.getState().goTask('other')
  await undo()
  expect(update).toHaveBeenCalledWith('w', { content: 'Tea' }, undefined, 'Tea, bread')
  expect(useViewStore.getState().view).toEqual({ kind: 'task', taskId: 't' })
})
