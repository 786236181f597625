import { expect, test } from 'vitest'
import { joinField, mergeContent } from './mergeContent.ts'

const idea = (label: string, id = label) => ({ id, label, children: [] })
const map = (...children: (string | object)[]) =>
  JSON.stringify({ root: { id: 'root', label: 'Fair', children: children.map((one) => (typeof one === 'string' ? idea(one) : one)) } })

test('ideas of both stand in a map in which two people begin at once, and in one that was there', () => {
  expect(mergeContent('', map('Ada', 'Ben'), map('Tom'))?.content).toBe(map('Ada', 'Ben', 'Tom'))
  expect(mergeContent(map('Ada'), map('Ada', 'Ben'), map('Ada', 'Tom'))?.content).toBe(map('Ada', 'Ben', 'Tom'))
})

test.each([
  ['each writes on', 'Rent', 'Rent: 31 of 41', 'Rent due in May', 'Rent: 31 of 41 due in May', false],
  ['at both ends', 'Rent due', 'The rent due', 'Rent due in May', 'The rent due in May', false],
  ['the same word', 'Band at noon', 'Band at ten', 'Band at one', 'Band at one / ten', true],
  ['one wrote on from the other’s words before these came', null, 'Cakes and tea', 'Cakes by Ann', 'Cakes by Ann and tea', false],
])('two write in one idea: %s', (_, base, mine, theirs, label, areApart) => {
  const old = base === null ? map() : map(idea(base, 'a'))
  expect(mergeContent(old, map(idea(mine, 'a')), map(idea(theirs, 'a')))).toEqual({ content: map(idea(label, 'a')), areApart })
})

test('in a form the words of both stay, and of a choice the later one', () => {
  const form = (words: string, choice: string) =>
    JSON.stringify({
      title: 'Form',
      fields: [
        { id: 'a', type: 'text', value: words },
        { id: 'b', type: 'select', value: choice },
      ],
    })
  expect(mergeContent(form('Tea', 'new'), form('Tea, milk', 'paid'), form('Green Tea', 'late'))?.content).toBe(
    form('Green Tea, milk', 'paid'),
  )
})

test('an idea in which somebody writes stays, though the other removes it', () => {
  expect(mergeContent(map('Ada', 'Ben'), map('Ada'), map('Ada', idea('Ben sings', 'Ben')))?.content).toBe(
    map('Ada', idea('Ben sings', 'Ben')),
  )
})

test('two who go on behind the same comma in one cell both keep theirs', () => {
  const joined = joinField('witness, vegan', 'witness, vegan, 2 children', 'witness, vegan, comes late')
  expect(joined).toEqual({ text: 'witness, vegan, comes late, 2 children', areApart: false })
})
