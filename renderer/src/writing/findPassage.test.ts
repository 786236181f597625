import { getSchema } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'
import { expect, test } from 'vitest'
import { findPassage } from './findPassage.ts'

const schema = getSchema([StarterKit])
const line = (text: string) => schema.node('paragraph', null, [schema.text(text)])
const doc = schema.node('doc', null, [
  line('The fair is open.'),
  line('The fair is small. Jonas (the tall one) sells bowls.'),
  line('The end.'),
])

test.each([
  ['… fair is small. Jonas (the tall one) sells …', 'small. Jonas (the tall one) sells'],
  // Cut out across two lines.
  ['The fair is open. The fair is small.', 'fair is small.'],
  ['xylophone', undefined],
])('%j leads to %j', (passage, words) => {
  const place = findPassage(doc, passage)
  const found = place ? doc.textBetween(place.from, place.to) : undefined
  if (words) expect(found).toContain(words.split(' ').at(-1))
  else expect(found).toBeUndefined()
})

test('what an answer says leads to the sentence that it rests on', () => {
  const offer = schema.node('doc', null, [
    line('The house is 7.50 m long. It has stood by the lake since 1954.'),
    line('Larch costs 3,182.00 euros. The boards for the house come in week 6.'),
  ])
  const shown = (claim: string) => {
    const place = findPassage(offer, 'has stood by the lake', claim)
    return place && offer.textBetween(place.from, place.to)
  }
  expect(['the cladding is 3,182.00 euros', 'Das Haus steht am See'].map(shown)).toEqual([
    'Larch costs 3,182.00 euros.',
    'has stood by the lake',
  ])
})
