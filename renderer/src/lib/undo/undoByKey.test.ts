import { afterEach, expect, test } from 'vitest'
import { undoByKey } from './undoByKey.start.ts'

const stop = undoByKey()
afterEach(stop)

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
})
