import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest'
import { PHRASES, WEDNESDAY } from '../../../shared/spokenTime/testing.ts'
import { parseDueValue } from '../../../shared/workItems/due.ts'
import { answerWith, type ScriptedReply } from '../../ai/runtime/testing/index.ts'
import { setPeopleDirectory } from '../../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { proposeCleanup } from '../cleanup.ts'
import { selectItemsForPlan } from '../planSelect.ts'
import { createWorkItem } from '../store.ts'
import { classifyCapture } from './classify.ts'

const THURSDAY = new Date(2026, 2, 12, 10, 30).getTime()
let workspace: TestDatabase
const ends: (() => void)[] = []
/** The answers of the model from here on; the last one is repeated. */
function model(...replies: ScriptedReply[]) {
  const client = answerWith(replies)
  ends.push(client.end)
  return client
}
beforeAll(() => {
  workspace = openTestDatabase()
  const person = (accountId: string, firstName: string, lastName = '', handle = accountId) => ({ accountId, firstName, lastName, handle })
  setPeopleDirectory([
    person('acc_dana', 'Dana', 'Okafor'),
    person('acc_zoe', 'Zoë', 'Lindqvist'),
    person('acc_wang', '小明', '王'),
    person('acc_olga', 'Ольга', 'Петрова'),
    person('acc_mark1', 'Mark', 'Hill', 'mhill'),
    person('acc_mark2', 'Mark', 'Boyle', 'mboyle'),
    person('acc_sam', 'Sam', "O'Neill"),
    person('acc_do', 'Đỗ'),
    person('acc_maryam', 'مريم', 'حداد'),
    person('acc_priya', 'प्रिया', 'शर्मा'),
    person('acc_jihun', '지훈', '김'),
  ])
  for (const tags of ['pricing, launch', 'pricing', 'налоги', '###']) createWorkItem({ title: 'Older', tags })
})
afterEach(() => {
  for (const end of ends.splice(0).toReversed()) end()
})
afterAll(() => workspace.end())

/** A due time as a person says it: day of the month and hour. */
function said(dueAt: string | null) {
  if (!dueAt) return null
  const due = new Date(dueAt)
  const minutes = due.getMinutes()
  return `${due.getDate()}. at ${due.getHours()}${minutes ? `:${minutes}` : ''}`
}

// What people type, and what they mean by it. No model has a say.
describe('a capture is read', () => {
  test.each<[text: string, means: string, title: string, due?: string | null, people?: string]>([
    ['remind me to call dana by friday', 'to_do', 'Call Dana by Friday', '13. at 17', 'Dana Okafor'],
    ['don’t forget to send Zoë’s contract before tomorrow', 'to_do', "Send Zoë's contract", '13. at 17', 'Zoë Lindqvist'],
    ['buy milk and eggs tomorrow', 'to_do', 'Buy milk and eggs', '13. at 17'],
    ['remind everyone about Saturday, doors 5:30pm', 'to_do', 'Remind everyone about Saturday, doors 5:30pm', '14. at 17:30'],
    ['call mum', 'to_do', 'Call Mum'],
    ['I need to pay the rent by end of week', 'to_do', 'Pay the rent by end of week', '13. at 17'],
    ['fyi the invoice went out', 'to_know', 'The invoice went out'],
    ['Can you send me the file?', 'to_respond', 'Can you send me the file?'],
    [
      'get back to Ольга about the visa by next week',
      'to_respond',
      'Get back to Ольга about the visa by next week',
      '16. at 17',
      'Ольга Петрова',
    ],
    ['明天要 review 王小明的合同', 'to_review', '明天要 review 王小明的合同', null, '小明 王'],
    ['decide whether to approve the hire by thursday', 'to_decide', 'Decide whether to approve the hire by Thursday', '19. at 17'],
    ['book a 30 min call with Sam next friday', 'to_meet', 'Book a 30 min call with Sam next Friday', null, "Sam O'Neill"],
    ['Call Dr. Meier. He wants the x-rays back', 'to_do', 'Call Dr. Meier.'],
    ['Print Sonatina op. 36 for Emil. He plays it in May', 'to_do', 'Print Sonatina op. 36 for Emil.'],
    ['talk through the offer with dana', 'to_discuss', 'Talk through the offer with dana', null, 'Dana Okafor'],
    ['what if the door were blue', 'to_remember', 'What if the door were blue'],
    ['green door', 'to_remember', 'Green door'],
    // Nothing can be told of other languages, and what is to be done must not fade away.
    ['milch kaufen', 'to_do', 'Milch kaufen'],
    ['Steuererklärung', 'to_do', 'Steuererklärung'],
    ['llamar al médico', 'to_do', 'Llamar al médico'],
    ['ranger la chambre des enfants avant le retour de maman', 'to_do', 'Ranger la chambre des enfants avant le retour de maman'],
    ['The train to Vienna was late again this morning', 'to_remember', 'The train to Vienna was late again this morning'],
    ['', 'to_remember', 'Untitled task'],
    ['call mom tmrw', 'to_do', 'Call Mom', '13. at 17'],
    ['pay rent', 'to_do', 'Pay rent'],
    ['email dana', 'to_do', 'Email Dana', null, 'Dana Okafor'],
    ['order number 4711', 'to_remember', 'Order number 4711'],
    ['teh printer is out of toner, order more', 'to_do', 'Teh printer is out of toner, order more'],
    ['wifi password at the cabin is blueberry77', 'to_know', 'Wifi password at the cabin is blueberry77'],
    ['pick a venue for the offsite before april 10', 'to_decide', 'Pick a venue for the offsite before April 10', '10. at 17'],
    ['lunch with 王小明 on monday', 'to_meet', 'Lunch with 王小明 on Monday', '16. at 17', '小明 王'],
    ['dentist appt friday 3:30', 'to_meet', 'Dentist appt', '13. at 15:30'],
    ['ear clinic monday 9:40 dr. holm', 'to_do', 'Ear clinic dr. holm', '16. at 9:40'],
    ['ear clinic 3pm monday bring the card', 'to_do', 'Ear clinic bring the card', '16. at 15'],
    ['dentist monday with Zoë at 9:40', 'to_meet', 'Dentist Monday with Zoë at 9:40', '16. at 9:40', 'Zoë Lindqvist'],
    ['prepare the monday meeting by 11', 'to_do', 'Prepare the Monday meeting by 11', '12. at 11'],
    ['coffee w Zoë sat 11', 'to_meet', 'Coffee w Zoë', '14. at 11', 'Zoë Lindqvist'],
    ['talk to Dana & Zoë about the budget', 'to_discuss', 'Talk to Dana & Zoë about the budget', null, 'Dana Okafor,Zoë Lindqvist'],
    ['the may report needs a second look', 'to_review', 'The may report needs a second look'],
    ['reply to annas email abt the lease', 'to_respond', 'Reply to annas email abt the lease'],
    ['move the meeting from thursday to friday', 'to_do', 'Move the meeting from Thursday to Friday'],
    ['book flights for 12-15 june', 'to_do', 'Book flights for 12-15 June'],
    ["don't forget: parent evening 14.4. 19:00", 'to_do', "Don't forget: parent evening", '14. at 19'],
    ['https://example.org/a?b=1 read later', 'to_remember', 'https://example.org/a?b=1 read later'],
    ['submit the expenses in 2 weeks', 'to_do', 'Submit the expenses in 2 weeks', '26. at 17'],
    ['pick up the kids at 3', 'to_do', 'Pick up the kids at 3', '12. at 15'],
    ['call the vet monday morning', 'to_do', 'Call the vet Monday morning', '16. at 17'],
    ['gym tonight 7', 'to_do', 'Gym', '12. at 19'],
    ['do the dishes at 6 tomorrow morning', 'to_do', 'Do the dishes', '13. at 6'],
    ['night shift friday 6am', 'to_do', 'Night shift', '13. at 6'],
    ['Mon 10am standup with Sam', 'to_meet', 'Standup with Sam', '16. at 10', "Sam O'Neill"],
    ['prepare the slides for next tuesday', 'to_do', 'Prepare the slides for next Tuesday', '17. at 17'],
    ['day after tomorrow: put the bins out', 'to_do', 'Put the bins out', '14. at 17'],
    ['sunday call the school', 'to_do', 'Sunday call the school', '15. at 17'],
    ['sunday roast recipe from grandma', 'to_remember', 'Sunday roast recipe from grandma'],
    ['half past four pick up the parcel', 'to_do', 'Half past four pick up the parcel', '12. at 16:30'],
    ['hand in the essay 13.3. 23:59', 'to_do', 'Hand in the essay', '13. at 23:59'],
    ['hand in the essay by midnight', 'to_do', 'Hand in the essay by midnight', '12. at 23:59'],
    ['remind me tomorrow at 9 to call the school', 'to_do', 'Call the school', '13. at 9'],
    ['dentist 14/4 at 10', 'to_meet', 'Dentist', '14. at 10'],
    ['dentist 14/4 at noon', 'to_meet', 'Dentist', '14. at 12'],
    ['call the vet 28th at 5pm', 'to_do', 'Call the vet 28th at 5pm', '28. at 17'],
    ['finish the report 16.3.', 'to_do', 'Finish the report 16.3.', '16. at 17'],
    ['finish chapter 3/4 of the book', 'to_do', 'Finish chapter 3/4 of the book'],
    ['install version 2.3.1 on the laptop', 'to_do', 'Install version 2.3.1 on the laptop'],
    ['call +44 20 7946 0958 about the parcel', 'to_do', 'Call +44 20 7946 0958 about the parcel'],
    ['rent is due on 1 april', 'to_do', 'Rent is due on 1 April', '1. at 17'],
    ['the package arrives on wednesday', 'to_know', 'The package arrives on Wednesday', '18. at 17'],
    ['waiting for Dana to send the numbers', 'to_remember', 'Waiting for Dana to send the numbers', null, 'Dana Okafor'],
    ['gotta email the accountant', 'to_do', 'Gotta email the accountant'],
    ['hey, can you remind me to take my meds at 9', 'to_do', 'Take my meds at 9', '13. at 9'],
    ['Hey! could you send me the file?', 'to_respond', 'Hey! could you send me the file?'],
    ['stop by the post office and send the form by email', 'to_do', 'Stop by the post office and send the form by email'],
    ['dinner at Zoë’s saturday 7:30', 'to_meet', "Dinner at Zoë's", '14. at 19:30', 'Zoë Lindqvist'],
    ['put up the shelf sat afternoon', 'to_do', 'Put up the shelf sat afternoon', '14. at 17'],
    ['pay invoice 20/03/2026', 'to_do', 'Pay invoice 20/03/2026', '20. at 17'],
    ['remind me next tuesday at 3 about the car', 'to_do', 'Remind me about the car', '17. at 15'],
    ['meet the teacher thu 19th 17:20', 'to_meet', 'Meet the teacher', '19. at 17:20'],
    ['call the bank today at 9', 'to_do', 'Call the bank', '12. at 21'],
    ['take the train at 7.42', 'to_do', 'Take the train at 7.42', '13. at 7:42'],
    ['I paid the rent on monday', 'to_remember', 'I paid the rent on Monday'],
    ['Dana and I need to decide on a date', 'to_decide', 'Dana and I need to decide on a date', null, 'Dana Okafor'],
    [
      'remind me to email Sam and Dana about the review',
      'to_review',
      'Email Sam and Dana about the review',
      null,
      "Sam O'Neill,Dana Okafor",
    ],
    ['김지훈에게 전화하기', 'to_do', '김지훈에게 전화하기', null, '지훈 김'],
    ['明日までにレポートを書く', 'to_do', '明日までにレポートを書く'],
    ['password for the guest wifi: sunflower', 'to_know', 'Password for the guest wifi: sunflower'],
    ['why is the heating so expensive?', 'to_respond', 'Why is the heating so expensive?'],
    ['- [ ] buy: milk, eggs, bread', 'to_do', 'Buy: milk, eggs, bread'],
    ['review https://example.org/Report.pdf by monday', 'to_review', 'Review https://example.org/Report.pdf by Monday', '16. at 17'],
    ["proofread zoe's essay by tomorrow noon", 'to_review', "Proofread zoe's essay", '13. at 12', 'Zoë Lindqvist'],
    [
      'ask Ольга Петрова, प्रिया, @Sam and مريم for their numbers',
      'to_do',
      'Ask Ольга Петрова, प्रिया, @Sam and مريم for their numbers',
      null,
      "Ольга Петрова,प्रिया शर्मा,Sam O'Neill,مريم حداد",
    ],
  ])('%s', async (text, intentClass, title, due = null, people = '') => {
    const read = await classifyCapture(text, THURSDAY)
    expect({ ...read, due: said(read.dueAt), people: read.people.map((person) => person.title).join() }).toMatchObject({
      intentClass,
      title,
      due,
      people,
    })
  })

  test.each([
    ['Remind me next week to check the smoke detectors', '16. at 17'],
    ['Next week call the plumber', '16. at 17'],
    ['remind me Saturday at 10 to ring Mum', '14. at 10'],
    ['Remind me this evening to lock the cellar', '12. at 17'],
  ])('"%s" has its day', async (text, due) => {
    expect(said((await classifyCapture(text, THURSDAY)).dueAt)).toBe(due)
  })

  test.each([
    ['by eod', 12],
    ['tonight', 12],
    ['before tomorrow', 13],
    ['by thursday', 19],
    ['by next thursday', 19],
    ['due monday', 16],
    ['by eow', 13],
    ['until next week', 16],
    ['by tue or wed latest', 17],
    ['this weekend', 15],
    ['by end of month', 31],
    ['end of month', 31],
    ['this weekend at 3pm', 15, '15'],
    ['on Friday for 2 hours', 13],
    ['am 27. März', 27],
    ['by end of next week', 20],
    ['before the end of april', 30],
    ['by EOD monday', 16],
    ['in half an hour', 12, '11'],
    ['in a couple of days', 14],
    ['in 2 weeks', 26],
    ['a week from today', 19],
    ['on the 2nd', 2],
    ['by 25/3', 25],
    ['before 5 march', 5],
    ['in 20 min', 12, '10:50'],
    ['2 hours from now', 12, '12:30'],
    ['at 4pm to plan next month', 12, '16'],
    ['by noon', 12, '12'],
    ['by 9am', 13, '9'],
    ['by 5 tomorrow', 13, '17'],
    ['before 2:30pm on friday', 13, '14:30'],
    ['tomorrow at 00:15', 13, '0:15'],
  ])('finish the slides %s', async (when, day, time = '17') => {
    expect(said((await classifyCapture(`I must finish the slides ${when}`, THURSDAY)).dueAt)).toBe(`${day}. at ${time}`)
  })

  // An item has no end: that of a span stays in its title.
  test.each(PHRASES.filter(([, , when]) => !when?.includes('+')))('as a booking is: %s', async (text, title, when) => {
    const read = await classifyCapture(text, WEDNESDAY)
    const due = read.dueAt ? new Date(read.dueAt) : null
    const day = due?.toLocaleDateString('en-GB', { day: 'numeric', month: 'short' })
    expect([read.title, due && `${day} ${due.getHours()}:${String(due.getMinutes()).padStart(2, '0')}`]).toEqual([title, when])
  })
  test('what is due at five is not due some time that day', async () => {
    const dues = await Promise.all(
      ['at 5pm', 'on Friday', 'tomorrow at 0:00'].map((when) => classifyCapture(`call the bank ${when}`, THURSDAY)),
    )
    expect(dues.map(({ dueAt }) => parseDueValue(dueAt)?.allDay)).toEqual([false, true, false])
    expect((await classifyCapture('train tomorrow from 10 to 12', THURSDAY)).title).toBe('Train from 10 to 12')
    expect((await classifyCapture('lunch money friday 12.50', THURSDAY)).title).toBe('Lunch money Friday 12.50')
  })

  test('several things in one breath become several, in order', async () => {
    const read = await classifyCapture('email the deck and then review the budget; schedule a sync with Sam\nfyi Dana is away', THURSDAY)
    expect([read, ...read.secondaries].map(({ title, intentClass }) => [title, intentClass])).toEqual([
      ['Email the deck', 'to_remember'],
      ['Review the budget', 'to_review'],
      ['Schedule a sync with Sam', 'to_meet'],
      ['Dana is away', 'to_know'],
    ])
    expect(read.people.map(({ id }) => id)).toEqual(['acc_sam', 'acc_dana'])
    const paint = await classifyCapture('buy paint and brushes and schedule the painter', THURSDAY)
    expect([paint, ...paint.secondaries].map(({ title }) => title)).toEqual(['Buy paint and brushes', 'Schedule the painter'])
    const list = await classifyCapture('- buy milk\n- call the vet tomorrow\n- the one in Hill Street\n- pay the rent', THURSDAY)
    expect([list, ...list.secondaries].map(({ title, dueAt }) => [title, said(dueAt)])).toEqual([
      ['Buy milk', null],
      ['Call the vet', '13. at 17'],
      ['Pay the rent', null],
    ])
    const numbered = await classifyCapture('1) call bank 2) fix the bike 3) file the form', THURSDAY)
    expect([numbered, ...numbered.secondaries].map(({ title }) => title)).toEqual(['Call bank', 'Fix the bike', 'File the form'])
  })

  test('what is unclear is asked, not guessed', async () => {
    const vague = await classifyCapture('need to finish the slides by the launch', THURSDAY)
    expect([vague.dueAt, vague.clarify]).toEqual([null, { kind: 'deadline', phrase: 'by the launch' }])
    const ahead = await classifyCapture('I must give notice 3 months before June 30', THURSDAY)
    expect([ahead.dueAt, ahead.clarify?.phrase]).toEqual([null, '3 months before june 30'])
    expect((await classifyCapture('fyi it is done by the launch', THURSDAY)).clarify).toBeNull()
    expect((await classifyCapture('by the way, I need to rest', THURSDAY)).clarify).toBeNull()
    expect((await classifyCapture('next friday hand in the tax forms', THURSDAY)).clarify).toEqual({
      kind: 'deadline',
      phrase: 'next friday',
    })
    // The fourth of March to some, the third of April to others.
    expect((await classifyCapture('I must hand it in on 3/4', THURSDAY)).clarify).toEqual({ kind: 'deadline', phrase: 'on 3/4' })
    const { title, dueAt } = await classifyCapture('Call Ana 3/4 from 10 to 12', THURSDAY)
    expect([title, dueAt]).toEqual(['Call Ana 3/4 from 10 to 12', null])
    expect((await classifyCapture('Add 3/4 of the salt in 20 minutes', THURSDAY)).dueAt).toBe(
      new Date(THURSDAY + 20 * 60_000).toISOString(),
    )
    const marks = (await classifyCapture('ask Mark about it', THURSDAY)).personClarify
    expect([marks?.phrase, marks?.candidates.map(({ hint }) => hint)]).toEqual(['Mark', ['mhill', 'mboyle']])
    expect((await classifyCapture('mark it done', THURSDAY)).personClarify).toBeNull()
  })

  test('tags that were given before come back when their words do', async () => {
    expect((await classifyCapture('I must redo the pricing page for the launch', THURSDAY)).tags).toEqual(['pricing', 'launch'])
    expect((await classifyCapture('I must pay налоги', THURSDAY)).tags).toEqual(['налоги'])
  })
})

test('a model is asked only when no rule decides, and its answer is taken with care', async () => {
  const { bodies } = model('{"intentClass":"to_know"}')
  await classifyCapture('need to rest', THURSDAY)
  expect(bodies).toEqual([])
  // One "word" of a script without spaces can be a whole sentence: it is no fragment.
  model('{"intentClass":"to_meet"}')
  expect((await classifyCapture('明日の午後にサムと会う', THURSDAY)).intentClass).toBe('to_meet')
  const read = async (reply: ScriptedReply) => {
    model(reply)
    const { intentClass, confidence, via } = await classifyCapture('the printer ate the second copy again', THURSDAY)
    return [intentClass, confidence, via]
  }
  expect(await read('Sure!\n```json\n{"intentClass":"action","confidence":7}\n```')).toEqual(['to_do', 1, 'model'])
  expect(await read('{"intentClass":"to_know"}')).toEqual(['to_know', 0.5, 'model'])
  for (const useless of [new Error('offline'), 'no idea', '{"intentClass":"banana"}', '{broken}'])
    expect(await read(useless)).toEqual(['to_remember', 0, 'fallback'])
})

test('the words about a day pick the items they mean', async () => {
  const items = [
    { id: 'a', title: 'Update pricing page', context: '' },
    { id: 'b', title: 'Water the plants from the shed in 20 minutes', context: 'home' },
    { id: 'c', title: 'Ask for a quote', context: 'Pricing desk' },
  ]
  const pick = async (words: string) => {
    const { ids, via } = await selectItemsForPlan(words, items)
    return [ids, via]
  }
  expect(await pick('plan the pricing work for 90 minutes tomorrow morning')).toEqual([['a', 'c'], 'fallback'])
  expect(await pick('plants: every second day from june on')).toEqual([['b'], 'fallback'])
  expect(await pick('plan tomorrow morning')).toEqual([[], 'fallback'])
  expect(await selectItemsForPlan('the essay 45 min', [{ id: 'm', title: 'Meet Jo for 30 minutes', context: '' }])).toMatchObject({
    ids: [],
  })
  expect(await pick('write the leaflet on Tuesday from 9 to 11')).toEqual([[], 'fallback'])
  model(JSON.stringify({ ids: ['c', 'nobody', 'a', 'c'], note: 'word '.repeat(100) }), '{"ids":[]}', '{"ids":"all"}')
  const chosen = await selectItemsForPlan('pricing', items)
  expect(chosen).toMatchObject({ ids: ['c', 'a'], via: 'model' })
  expect(chosen.note).toMatch(/word…$/)
  expect(await pick('pricing')).toEqual([[], 'model'])
  expect(await pick('pricing')).toEqual([['a', 'c'], 'fallback'])
})

test('only what rambles is tidied', async () => {
  expect(await proposeCleanup('um so basically we uh need the deck')).toBeNull()
  const answer = (length: number) => JSON.stringify({ title: 'x'.repeat(length), note: ' Clean ' })
  const { bodies } = model(answer(100), answer(90), answer(141))
  expect(await proposeCleanup('buy milk')).toBeNull()
  expect(bodies).toEqual([])
  expect(await proposeCleanup('buy milk', 'two bottles')).toEqual({ title: `${'x'.repeat(87)}…`, note: 'Clean' })
  expect((await proposeCleanup('um so basically we uh need the deck'))?.title).toHaveLength(90)
  expect(await proposeCleanup('buy milk', 'two bottles')).toBeNull()
})
