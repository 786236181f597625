import { expect, test } from 'vitest'
import { checkInventedSpecifics, reviewOutput, reviewProse } from './index.ts'

const found = (output: string, supplied = '') => checkInventedSpecifics(output, supplied).flagged.map(({ kind, span }) => `${kind} ${span}`)

test.each([
  ['1200 customers', 'We have 1,200 customers.'],
  ['five offices', 'offices: 5'],
  ['Monday to Friday, 9:00 am to 5 pm', 'Open Mon-Fri, 9am-5pm'],
  ['At 2:30 PM, 9 p.m. and 00:15.', '2027-01-05 14:30 UTC+01:00, 21:00, 12:15 am'],
  ['March 5', 'due 2024-03-05'],
  ['Q1 2024', 'due 2024-03-05'],
  ['5 euros, or 1,200 EUR', 'It is €5 or €1200.'],
  ['See [2] and [launch date] in `5 users` or <b class="5 users">it</b>.', ''],
  ['=SUM(A1:A5)*20%', ''],
  ['Next Steps: three steps. The Board met. 5 meetings.', ''],
])('"%s" is backed by "%s" or claims nothing', (output, supplied) => {
  expect(found(output, supplied)).toEqual([])
})

test.each([
  ['5 offices', 'five offices', ['number 5 offices']],
  ['March 6', 'due 2024-03-05', ['date March 6']],
  ['At 2:00 PM.', '02:00', ['time 2:00 PM']],
  ['12 users', 'There are 112 users and 12.5 users.', ['number 12 users']],
  ['We opened three new offices.', '', ['number three new offices']],
  ['Introducing Acme Cloud Suite today', '', ['name Acme Cloud Suite']],
  ['He said "this is our best year" twice.', '', ['quote this is our best year']],
  ['Support is there 24/7 until 18:30.', '', ['time 24/7', 'time 18:30']],
  ['The florist takes 77 euros, the band 1,200 €.', '', ['money 77 euros', 'money 1,200 €']],
  ['It took 4310 visits.', 'id 0a4310bc-1111-4222-8333-444455556666', ['number 4310 visits']],
  ['It costs $4.5 million, up 3 per cent.', '', ['money $4.5 million', 'percent 3 per cent']],
])('"%s" against "%s"', (output, supplied, findings) => {
  expect(found(output, supplied)).toEqual(findings)
})

test('every place of an invented figure is replaced, each told once', () => {
  const review = reviewProse('Up 12%, then 12% again, by 5 users.', '', true)
  expect(review.text).toBe('Up [percentage], then [percentage] again, by 5 users.')
  expect([review.repaired, review.flagged].map((list) => list.map(({ span }) => span))).toEqual([['12%'], ['5 users']])
  const many = Array.from({ length: 40 }, (_, k) => `${k + 10}%`).join(' ')
  expect(reviewProse(many, '', true)).toMatchObject({ text: '[percentage] '.repeat(40).trim(), repaired: { length: 25 } })
})

test('JSON stays JSON, and its ids and addresses stay as they are', () => {
  const json = { id: 'row-2024-01-01', url: 'https://example.org/2031', title: 'Sales in 2031', rows: [{ note: 'up 5%' }] }
  const { text, repaired } = reviewOutput(`Here: ${JSON.stringify(json)} done`, '', true)
  expect(text).toBe(`Here: ${JSON.stringify({ ...json, title: 'Sales in [date]', rows: [{ note: 'up [percentage]' }] })} done`)
  expect(repaired.map(({ index }) => index)).toEqual([9, 3])
})
