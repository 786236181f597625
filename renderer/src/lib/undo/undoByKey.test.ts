import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useViewStore } from '../view/viewStore.ts'
import type { View } from '../view/views.ts'
import { recordUndo, recordUndoWithToast, useUndoStore } from './undo.ts'
import { undoByKey } from './undoByKey.start.ts'

let stop = () => {}
beforeEach(() => {
  stop = undoByKey()
})
afterEach(() => stop())

test('behind a dialog the undo key changes nothing, and in its fields only what was typed there', () => {
  document.body.innerHTML =
    '<textarea>Bring shoes</textarea><div role="dialog" aria-modal="true"><input value="Fees"><button>Delete</button></div>'
  const [field, button] = [document.querySelector('input'), document.querySelector('button')]
  if (!field || !button) throw new Error('The dialog is not there.')
  /** True when the browser takes back the last words typed anywhere. */
  const isLeftToBrowser = (target: Element) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true, cancelable: true }))
  field.focus()
  expect([isLeftToBrowser(button), isLeftToBrowser(field)]).toEqual([false, false])
  field.value = 'Fees 2027'
  expect(isLeftToBrowser(field)).toBe(true)
  field.value = 'Fees'
  expect(isLeftToBrowser(field)).toBe(false)
  const outside = document.querySelector('textarea') as HTMLTextAreaElement
  document.querySelector('[role="dialog"]')?.removeAttribute('aria-modal')
  outside.focus()
  expect(isLeftToBrowser(outside)).toBe(false)
  outside.value += '!'
  expect(isLeftToBrowser(outside)).toBe(true)
  // A panel that leaves the rest of the window free.
  expect(isLeftToBrowser(field)).toBe(false)
  useViewStore.setState({ view: { kind: 'task', taskId: 'desk' } })
  expect(isLeftToBrowser(button)).toBe(false)
  // All that was typed has been deleted by mistake; an undo that ends there has nothing before it.
  outside.value = 'Bring shoes'
  outside.dispatchEvent(new InputEvent('input', { inputType: 'deleteContentBackward', bubbles: true }))
  expect(isLeftToBrowser(outside)).toBe(true)
  outside.dispatchEvent(new InputEvent('input', { inputType: 'historyUndo', bubbles: true }))
  expect(isLeftToBrowser(outside)).toBe(false)
})

test('a desk that was opened since hears the key first, and the browser never takes words back elsewhere', () => {
  document.body.innerHTML = '<textarea></textarea>'
  const heard: boolean[] = []
  const hear = (event: Event) => void heard.push(event.defaultPrevented)
  addEventListener('keydown', hear)
  const press = new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true, cancelable: true })
  document.querySelector('textarea')?.dispatchEvent(press)
  removeEventListener('keydown', hear)
  expect([heard, press.defaultPrevented]).toEqual([[false], true])
})

test('the key means a step on every page of lists, and where fields are only while the notice offers it', async () => {
  document.body.innerHTML = ''
  const undone: string[] = []
  const press = async (view: View) => {
    useViewStore.setState({ view })
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', ctrlKey: true, bubbles: true, cancelable: true }))
    await vi.waitFor(() => expect(useUndoStore.getState().busy).toBe(false))
    return undone.splice(0).join()
  }
  const step = (label: string) => ({ label, undo: async () => undone.push(label), redo: async () => {} })
  recordUndo(step('move'))
  recordUndo(step('plan'))
  // As the sidebar opens them.
  expect(await press({ kind: 'ombridesk', app: 'plans' })).toBe('plan')
  expect(await press({ kind: 'zuderuvoze', app: 'decisions' })).toBe('')
  recordUndoWithToast(step('decision'))
  expect(await press({ kind: 'office', app: 'files' })).toBe('')
  expect(await press({ kind: 'zuderuvoze', app: 'decisions' })).toBe('decision')
  // Also from a box that was ticked, and back by either key.
  const send = async (target: Element, more: KeyboardEventInit) => {
    target.dispatchEvent(new KeyboardEvent('keydown', { ctrlKey: true, bubbles: true, cancelable: true, ...more }))
    await vi.waitFor(() => expect(useUndoStore.getState().busy).toBe(false))
  }
  document.body.innerHTML = '<input type="checkbox">'
  const box = document.querySelector('input') as HTMLInputElement
  useViewStore.setState({ view: { kind: 'attention' } })
  const done: string[] = []
  recordUndo({ label: 'tick', undo: async () => done.push('undo'), redo: async () => done.push('redo') })
  box.click()
  for (const more of [{ key: 'z' }, { key: 'y' }, { key: 'z' }, { key: 'Z', shiftKey: true }]) await send(box, more)
  expect(done).toEqual(['undo', 'redo', 'undo', 'redo'])
  // And from a choice, but not where it waits to be saved.
  document.body.innerHTML = '<select></select><div role="dialog"><select></select></div>'
  for (const choice of document.querySelectorAll('select')) await send(choice, { key: 'z' })
  expect(done.slice(4)).toEqual(['undo'])
  // A line that was booked, and emptied for the next one; not the one that is being typed.
  document.body.innerHTML = '<input>'
  const line = document.querySelector('input') as HTMLInputElement
  const typeLine = () => {
    line.value = 'Report at 10'
    line.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  typeLine()
  recordUndo({ label: 'book', undo: async () => done.push('unbook'), redo: async () => done.push('book') })
  line.value = ''
  for (const shiftKey of [false, true]) await send(line, { key: 'z', shiftKey })
  typeLine()
  await send(line, { key: 'z' })
  expect(done.slice(5)).toEqual(['unbook', 'book'])
  useUndoStore.getState().clear()
})
