import { expect, test } from 'vitest'
import { carryContent, joinField, mergeContent } from './mergeContent.ts'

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

test('a new idea that was named while others wrote loses the words it was made with', () => {
  expect(mergeContent(map(), map(idea('Ballad', 'a')), map(idea('New idea', 'a'), 'Opener'))?.content).toBe(
    map(idea('Ballad', 'a'), 'Opener'),
  )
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

const page = (...paragraphs: string[]) => {
  const content = paragraphs.map((text) => ({ type: 'paragraph', ...(text && { content: [{ type: 'text', text }] }) }))
  return JSON.stringify({ type: 'doc', content })
}
test.each([
  ['write on at its end', 'Two vans.', 'Two vans. Ann drives.', 'Two vans. Ben drives.', 'Two vans. Ben drives. Ann drives.'],
  ['clear it and write on', 'Two vans.', '', 'Two vans. Ben drives.', 'Two vans. Ben drives.'],
  ['change the last word and write on', 'Van for nine', 'Van for ten', 'Van for nine people', 'Van for ten people'],
])('two in one paragraph of a page: %s', (_, base, first, second, both) => {
  const merged = mergeContent(page('Tour', base, 'End'), page('Tour', first, 'End'), page('Tour', second, 'End'))
  expect(merged).toEqual({ content: page('Tour', both, 'End'), areApart: false })
})

test('a paragraph that one deletes stays away, and nothing stands there twice, while the other goes on below', () => {
  const merged = mergeContent(page('Two vans.', 'One bus.'), page('Two vans. Ann drives.'), page('Two vans.', 'One bus.', 'A tent.'))
  expect(merged?.content).toBe(page('Two vans. Ann drives.', 'A tent.'))
})

test.each([
  ['writes on in the line below', ['', 'Two vans.'], ['Two vans.'], ['', 'Two vans. Ben drives.'], ['Two vans. Ben drives.']],
  ['begins in it', ['', 'Two vans.'], ['Two vans. Ann drives.'], ['By train?', 'Two vans.'], ['By train?', 'Two vans. Ann drives.']],
])('an empty line that one deletes while the other %s doubles nothing', (_, base, first, second, both) => {
  for (const [one, other] of [
    [first, second],
    [second, first],
  ])
    expect(
      mergeContent(page('Tour', ...base, 'End'), page('Tour', ...(one ?? []), 'End'), page('Tour', ...(other ?? []), 'End'))?.content,
    ).toBe(page('Tour', ...both, 'End'))
})

test('two who begin in the same empty paragraph get one each', () => {
  expect(mergeContent(page('Tour', ''), page('Tour', 'Ann drives.'), page('Tour', 'Ben drives.'))?.content).toBe(
    page('Tour', 'Ann drives.', 'Ben drives.'),
  )
})

test('a word that one makes bold while the other writes on behind it keeps its place', () => {
  const runs = (...content: object[]) => JSON.stringify({ type: 'doc', content: [{ type: 'paragraph', content }] })
  const plain = (text: string) => ({ type: 'text', text })
  const bold = (text: string) => ({ ...plain(text), marks: [{ type: 'bold' }] })
  const merged = [runs(plain('Two '), bold('vans')), runs(plain('Two vans, one bus'))] as const
  for (const [first, second] of [merged, merged.toReversed()])
    expect(mergeContent(runs(plain('Two vans')), first ?? '', second ?? '')?.content).toBe(runs(plain('Two '), bold('vans, one bus')))
})

test('behind words in bold, what two have joined keeps its blank', () => {
  const behind = (text: string) =>
    JSON.stringify({
      type: 'doc',
      content: [
        {
          type: 'paragraph',
          content: [
            { type: 'text', marks: [{ type: 'bold' }], text: 'Vans:' },
            { type: 'text', text },
          ],
        },
      ],
    })
  const merged = mergeContent(behind(' two for nine'), behind(' three for nine'), behind(' two of them for ten'))
  expect(merged?.content).toBe(behind(' three of them for ten'))
})

test('a list that one has dissolved or replaced while the other writes in it keeps the words of both', () => {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const list = (text: string) => ({ type: 'bulletList', content: [{ type: 'listItem', content: [paragraph(text)] }] })
  const doc = (...content: object[]) => JSON.stringify({ type: 'doc', content })
  const merge = (first: object) => mergeContent(doc(list('Two vans')), doc(first), doc(list('Two vans, one bus')))?.content
  expect([merge(paragraph('Two vans')), merge(paragraph('By train'))]).toEqual([
    doc(list('Two vans, one bus')),
    doc(paragraph('By train'), list('Two vans, one bus')),
  ])
})

test('words written in a quotation of others that is still to come go out, though one of its lines was cleared', () => {
  const line = (...texts: string[]) => ({ type: 'paragraph', content: texts.map((text) => ({ type: 'text', text })) })
  const doc = (...content: object[]) => ({ type: 'doc', content: [line('Tour'), { type: 'blockquote', content }] })
  const [shown, now] = [doc(line('Two vans'), line('One bus')), doc(line(), line('One bus, full'))]
  expect(JSON.stringify(carryContent(shown, now, { type: 'doc', content: [line('Tour')] }))).toMatch(/"blockquote".*, full/)
})
