import { afterEach, beforeEach, expect, test } from 'vitest'
import { skipSecondPress } from './secondPress.early.ts'

let end: () => void
beforeEach(() => {
  end = skipSecondPress()
  document.body.innerHTML = `<ul>${'<li><button>Done</button></li>'.repeat(3)}</ul><button>Next</button>`
})
afterEach(() => {
  end()
  document.body.replaceChildren()
})

const press = (button: Element | null, detail: number, after = 0) => {
  const event = new MouseEvent('click', { bubbles: true, cancelable: true, detail })
  Object.defineProperty(event, 'timeStamp', { value: 1000 + after })
  return button?.dispatchEvent(event)
}

test('the second press of a double click does nothing to the row that has moved up', () => {
  const rows = () => document.querySelector('li')
  const first = rows()
  press(first?.querySelector('button') ?? null, 1)
  first?.remove()
  expect(press(document.querySelector('li button'), 2, 150)).toBe(false)
  // Somebody who goes down the list is slower, and every press counts.
  expect(press(document.querySelector('li button'), 3, 450)).toBe(true)
  // A button that stays may be pressed as quickly as one likes.
  const next = document.querySelector('body > button')
  expect([press(next, 1, 2000), press(next, 2, 2100), press(next, 3, 2200)]).toEqual([true, true, true])
})
