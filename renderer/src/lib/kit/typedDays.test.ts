import { expect, test } from 'vitest'
import { takeTypedDays } from './typedDays.start.ts'

test('a day that is typed as people write it is that day', () => {
  takeTypedDays({ monthFirst: true, decimalComma: false }, { hour12: true })
  const told: string[] = []
  const type = (text: string, kind = 'date', before = '', end = 'Enter') => {
    const field = document.createElement('input')
    field.type = kind
    field.value = before
    field.addEventListener('input', () => told.push(field.value))
    document.body.replaceChildren(field)
    field.focus()
    for (const key of text) {
      const isFree = field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
      if (isFree) field.dispatchEvent(new KeyboardEvent('keypress', { key, bubbles: true, cancelable: true }))
    }
    field.dispatchEvent(new KeyboardEvent('keydown', { key: end, bubbles: true }))
    return field.value
  }
  expect(['1/15/2027', '15.1.2027', '2027-01-20', '12/3/2027', '3/4/27', '31.12.27'].map((text) => type(text))).toEqual([
    '2027-01-15',
    '2027-01-15',
    '2027-01-20',
    '2027-12-03',
    '2027-03-04',
    '2027-12-31',
  ])
  expect(['14 Aug 2026', '14. August 2026', 'Aug 14, 2026'].map((text) => type(text))).toEqual(Array(3).fill('2026-08-14'))
  const year = new Date().getFullYear()
  expect(['9 Jan', 'Mar 9', '9. Oktober'].map((text) => type(text))).toEqual([`${year}-01-09`, `${year}-03-09`, `${year}-10-09`])
  expect(told[0]).toBe('2027-01-15')
  // No such day is none, and digits alone are the browser's own.
  expect(['2/31/2027', '01152027'].map((text) => type(text))).toEqual(['', ''])
  expect(['1/15/2027 9:30 pm', '1/15/27 9 pm', '15.1.2027, 21.30 Uhr'].map((text) => type(text, 'datetime-local'))).toEqual([
    '2027-01-15T21:30',
    '2027-01-15T21:00',
    '2027-01-15T21:30',
  ])
  expect(['3. 4. 2027', '4/3 2027', '3.4. 2027'].map((text) => type(text))).toEqual(Array(3).fill('2027-04-03'))
  expect(['3.4.', '3/4', '31.12'].map((text) => type(text))).toEqual([`${year}-04-03`, `${year}-03-04`, `${year}-12-31`])
  expect(type('3/4', 'date', '2031-01-01')).toBe('2031-03-04')
  // A whole day is stored with its last digit, and Escape only leaves the field.
  expect(type('3/4/2027', 'date', '2031-01-01', 'Escape')).toBe('2027-03-04')
  // The browser would make a day of their digits.
  expect(['30 feb', '20th', '5 weeks', 'asap'].map((text) => type(text, 'date', '2031-01-01'))).toEqual(Array(4).fill('2031-01-01'))
  expect(['3.4. 14 Uhr', '3.4. 14h30'].map((text) => type(text, 'datetime-local'))).toEqual([`${year}-04-03T14:00`, `${year}-04-03T14:30`])
  expect(['3. April 2027 14:30', '3.4. 2027 14:30', '3.4.27 14:30', '3.4.'].map((text) => type(text, 'datetime-local'))).toEqual([
    '2027-04-03T14:30',
    '2027-04-03T14:30',
    '2027-04-03T14:30',
    `${year}-04-03T00:00`,
  ])
  expect(['3.4.2027', '3.4.27', '3.4. 2027', '3.4.2027 9:00'].map((text) => type(text, 'datetime-local', '2026-01-01T14:30'))).toEqual([
    ...Array(3).fill('2027-04-03T14:30'),
    '2027-04-03T09:00',
  ])
  expect(['14 Uhr', '2 pm', '12 am', '9', '25 Uhr'].map((text) => type(text, 'time'))).toEqual(['14:00', '14:00', '00:00', '', ''])
  expect(['14 Uhr', '14'].map((text) => type(text, 'time', '05:45'))).toEqual(['14:00', '05:45'])

  type('0')
  const field = document.activeElement as HTMLInputElement
  for (const [year, whole] of Object.entries({ '0027': '2027', '0085': '1985' })) {
    field.value = `${year}-04-05`
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
    expect([field.value, told.at(-1)]).toEqual(Array(2).fill(`${whole}-04-05`))
  }
})
