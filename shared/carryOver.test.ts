import { expect, test } from 'vitest'
import { carryOver, insertInWord, withoutTwice } from './carryOver.ts'

const cases: [string, string, string, string, string][] = [
  ['behind words that are not there yet', 'Join us. Guests ride', 'Join us. Guests ride. Today', 'Join us.', 'Join us. ride. Today'],
  [
    'written behind a new sentence',
    'Join us. Guests ride free.',
    'Join us. Guests ride free. Dues are 40',
    'Join us.',
    'Join us. Dues are 40',
  ],
  ['in a line that is not there yet', 'Join us.\nGuests:', 'Join us.\nGuests: Ann, Tom', 'Join us.', 'Join us.\nAnn, Tom'],
  ['at both ends', 'Draft. Join us.', 'Old. Draft. Join us. Now', 'Join us.', 'Old. Join us. Now'],
  ['a word taken away', 'Join us today. Soon', 'Join today. Soon', 'Join us today.', 'Join today.'],
  ['a word changed beside', 'Join us tod Soon', 'Join us today Soon', 'Join us tod', 'Join us today'],
  ['into an empty text', 'Hello', 'Hello you', '', 'you'],
  ['before a word that is not there yet', 'Now join us', 'Please\n\nNow join us', 'join us', 'Please join us'],
  ['a space behind which one writes on', 'Join us. Guests ', 'Join us. Guests all', 'Join us.', 'Join us. all'],
  ['nothing', 'Hello', 'Hello', '', ''],
  ['behind a word that one’s own words end with too', 'Bring tea', 'Please Bring tea and more tea', 'Bring', 'Please Bring and more tea'],
  ['what others have taken away', 'Join us', 'Join us now', 'Join us all', 'Join us all now'],
  ['another word where others write on', 'Van for nine', 'Van for ten', 'Van for nine people', 'Van for ten people'],
  ['a line joined where others write on', 'Goals\n• ', 'Goals • ', 'Goals\n• Ice on the road', 'Goals • Ice on the road'],
]
test.each(cases)('%s', (_, from, now, onto, carried) => {
  expect(carryOver(from, now, onto)).toBe(carried)
})

test.each([
  ['before a word that others went on from', 'Summer', 'OSummer', 'Summer, band', 'OSummer, band'],
  ['where others put letters too', 'Summer', 'OSummer', 'TSummer', 'TOSummer'],
  ['behind a word after others’ words', 'Fair', 'Fairs', 'Spring Fair', 'Spring Fairs'],
  ['one word ended in two ways', 'With mi', 'With milk', 'With mint', null],
  ['a word of its own', 'Fair', 'Fair soon', 'Fair', null],
  ['at a word that is gone', 'Fair in May', 'Fair in Mayor', 'Fair', null],
])('letters put to a word: %s', (_, from, now, onto, whole) => {
  expect(insertInWord(from, now, onto)).toBe(whole)
})

test.each([
  ['what one has from the other', 'Cake', 'Cake and tea for Tom', 'Cake and tea', 'Cake'],
  ['what one has from the other and has written on within', 'Cake', 'Cake\nCall uncle Tom today', 'Cake\nCall Tom today', 'Cake'],
  [
    'what the other has from one and has written on behind',
    'Cake',
    'Cake\nBuy milk today',
    'Cake\nBuy milk today and eggs',
    'Cake\nBuy milk today and eggs',
  ],
  ['the same word behind two tasks', 'Tent\nBoat', 'Tent done\nBoat', 'Tent\nBoat done', 'Tent\nBoat done'],
  [
    'words in two lines that begin alike',
    'A:\nB:',
    'A: milk and bread today\nB:',
    'A:\nB: milk and bread soon',
    'A:\nB: milk and bread soon',
  ],
  [
    'a line of words that stand apart in a longer one',
    'Week 3',
    'Week 3\nCall the printer, then ask Tom for the van today',
    'Week 3\nCall Tom today',
    'Week 3\nCall Tom today',
  ],
  ['a whole line before and behind another', 'Cake', 'Buy milk today\nCake', 'Cake\nBuy milk today', 'Cake'],
])('what was written into both stands there once: %s', (_, old, own, other, rest) => {
  expect(withoutTwice(old, own, other)).toBe(rest)
})
