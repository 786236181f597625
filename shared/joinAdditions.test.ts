import { expect, test } from 'vitest'
import { joinAdditions } from './joinAdditions.ts'

test.each([
  ['in the line and below it', 'Join us.', 'Join us.\nBring a bike', 'Join us. Dues are 40', 'Join us. Dues are 40\nBring a bike'],
  ['the other way round', 'Join us.', 'Join us. Dues are 40', 'Join us.\nBring a bike', 'Join us. Dues are 40\nBring a bike'],
  ['a line begun below one that is written on', 'Join us.', 'Join us.\n', 'Join us. Dues are 40', 'Join us. Dues are 40\n'],
  ['the same line begun by both', 'Join us.', 'Join us.\n', 'Join us.\nBring a bike', 'Join us.\nBring a bike'],
  ['before and behind', 'Join us.', 'Draft one. Join us.', 'Join us. Today.', 'Draft one. Join us. Today.'],
  [
    'words that had come already, the last one half written',
    'Join us.',
    'Join us. Guests ride for free.',
    'Join us. Guests ride fo',
    'Join us. Guests ride for free.',
  ],
  [
    'two lines that share most words',
    'To buy:',
    'To buy:\n2 kg of red apples',
    'To buy:\n3 kg of red apples',
    'To buy:\n3 kg of red apples\n2 kg of red apples',
  ],
  ['a word that is written on', 'Bring the lad', 'Bring the ladder', 'Bring the lad\nCakes', 'Bring the ladder\nCakes'],
  ['two names that begin alike', 'With Jo', 'With Jo Ann', 'With Jo Anna', 'With Jo Anna Ann'],
  ['words that both use', 'To do:', 'To do: call the hall', 'To do: bring the ladder', 'To do: bring the ladder call the hall'],
  ['a word taken away', 'Join us now', 'Join us', 'Join us now, all', null],
  ['one word ended in two ways', 'With mi', 'With milk', 'With mint', null],
])('%s', (_, old, mine, theirs, joined) => {
  expect(joinAdditions(old, mine, theirs)).toBe(joined)
})
