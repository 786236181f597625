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
  const [, click] = ['pointerdown', 'click'].map((type) => {
    const event = new MouseEvent(type, { bubbles: true, cancelable: true, detail })
    Object.defineProperty(event, 'timeStamp', { value: 1000 + after })
    return button?.dispatchEvent(event)
  })
  return click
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

test('nor does it to the card that was waiting below', () => {
  document.body.innerHTML = '<div role="dialog"><button>Done</button></div>'.repeat(2)
  press(document.querySelector('button'), 1)
  document.querySelector('div')?.remove()
  expect(press(document.querySelector('button'), 2, 150)).toBe(false)
})

test('it neither takes back what the first one did, nor lands in what has come to its place', () => {
  document.body.innerHTML = '<button aria-expanded="false">More</button><label><input type="checkbox"> Done</label><p>Text</p>'
  const [more, label, text] = ['button', 'label', 'p'].map((name) => document.querySelector(name))
  const opened: unknown[] = []
  more?.addEventListener('click', () => opened.push(more.setAttribute('aria-expanded', String(opened.length % 2 === 0))))
  press(more ?? null, 1)
  press(more ?? null, 2, 150)
  expect(more?.getAttribute('aria-expanded')).toBe('true')
  press(label ?? null, 1, 1000)
  press(label ?? null, 2, 1150)
  expect(document.querySelector('input')?.checked).toBe(true)
  press(more ?? null, 1, 2000)
  expect([press(text ?? null, 2, 2150), press(text ?? null, 1, 3000), press(text ?? null, 2, 3150)]).toEqual([false, true, true])
})

test.each([
  ['sign', '<button aria-label="Mute"><i aria-hidden="true">on</i></button>'],
  ['words', '<main><div><p><button><i>on</i></button></p></div></main>'],
])('a switch that only changes its %s stays as the first press put it', (_, html) => {
  document.body.innerHTML = html
  const [button, sign] = [document.querySelector('button'), document.querySelector('i')]
  button?.addEventListener('click', () => sign?.replaceChildren(sign.textContent === 'on' ? 'off' : 'on'))
  expect([press(button, 1), press(button, 2, 150), sign?.textContent]).toEqual([true, false, 'off'])
  press(button, 1, 1000)
  expect(sign?.textContent).toBe('on')
})

test.each([
  ['goes', 'first'],
  ['is drawn with what the next one held', 'last'],
])('nor does it take the next of two rows that are nothing but boxes, where the first %s', (_, gone) => {
  document.body.innerHTML = `<main>${'<div><span><button aria-label="Remove"></button></span></div>'.repeat(3)}</main>`
  press(document.querySelector('button'), 1)
  document.querySelector(`div:${gone}-child`)?.remove()
  expect([press(document.querySelector('button'), 2, 150), press(document.querySelector('button'), 1, 500)]).toEqual([false, true])
})

test('a press on the picture of a widget does not count: its button answers the next one, however soon', () => {
  document.body.innerHTML = '<div data-at-rest><p>Done</p></div>'
  press(document.querySelector('p'), 1)
  document.body.innerHTML = '<button>Done</button>'
  expect(press(document.querySelector('button'), 2, 150)).toBe(true)
})

test('a button that leads back to its field acts at each press, and the field keeps the keyboard', () => {
  document.body.innerHTML = '<input type="text"><button>5</button>'
  const [field, key] = [document.querySelector('input'), document.querySelector('button')]
  key?.addEventListener('click', () => field?.focus())
  expect([press(key, 1), press(key, 2, 150), press(key, 3, 300)]).toEqual([true, true, true])
  const down = new MouseEvent('mousedown', { bubbles: true, cancelable: true, detail: 3 })
  expect(key?.dispatchEvent(down)).toBe(false)
})
