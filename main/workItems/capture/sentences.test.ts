// What many people would type into the capture field, and what each of them means by it.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { setPeopleDirectory } from '../../db/session.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { classifyCapture } from './classify.ts'

/**
 * Months count from 0, so this is 12 March 2026 at 10:30, in local time. The dates in the table
 * hang on it: "friday" is the 13th, "next friday" the 20th, and "at 3" means 15:00 because 3:00 is
 * already over. With another moment nearly all of them would have to be worked out anew.
 */
const THURSDAY = new Date(2026, 2, 12, 10, 30).getTime()
/**
 * One database serves the whole table and is closed after the last sentence.
 */
let workspace: TestDatabase
beforeAll(() => {
  workspace = openTestDatabase()
  // Each name is here for a difficulty: another script, an accent that people leave out, an
  // apostrophe, a hyphen, a first name of two words, or a name that is also a common word. No two
  // people share a name, so no sentence here leads to a question about who is meant. "王小明" has the
  // last name first and doesn't contain the full name "小明 王", so it has to be found by a single
  // name. Whoever adds a person should check that the name is no word in the sentences below.
  const people: [string, string][] = [
    ['Dana', 'Okafor'],
    ['Zoë', 'Lindqvist'],
    ['Sam', "O'Neill"],
    ['小明', '王'],
    ['Ольга', 'Петрова'],
    ['مريم', 'حداد'],
    ['प्रिया', 'शर्मा'],
    ['Γιώργος', 'Παππάς'],
    ['Jürgen', 'Weiß'],
    ['Jean-Luc', 'Martin'],
    ['Ana María', 'Soto'],
    ['May', 'Chen'],
  ]
  // The handles run from h0 to h11 and occur in no sentence, so a person found here was found by
  // name.
  setPeopleDirectory(people.map(([firstName, lastName], at) => ({ accountId: `acc_${at}`, firstName, lastName, handle: `h${at}` })))
})
afterAll(() => workspace.end())

/**
 * Writes the due time as the table does, day before month and in local time like THURSDAY, so the
 * expectations hold in any time zone. "20.3. 17:00" is 20 March at five in the afternoon.
 */
const said = (dueAt: string | null) => {
  // No due time gives the same empty text that a row without its fourth column stands for.
  if (!dueAt) return ''
  const due = new Date(dueAt)
  // The month counts from 0 and needs the 1. Minutes get two digits and hours don't, so a row has
  // to say "9:00" and not "09:00".
  return `${due.getDate()}.${due.getMonth() + 1}. ${due.getHours()}:${String(due.getMinutes()).padStart(2, '0')}`
}

test.each<[text: string, means: string, title: string, due?: string, people?: string]>([
  ['next friday hand in the tax forms', 'to_do', 'Next Friday hand in the tax forms', '20.3. 17:00'],
  ['submit the expenses in 2 weeks', 'to_do', 'Submit the expenses in 2 weeks', '26.3. 17:00'],
  ['water the plants in 3 days', 'to_do', 'Water the plants in 3 days', '15.3. 17:00'],
  ['take the cake out in 20 minutes', 'to_do', 'Take the cake out in 20 minutes', '12.3. 10:50'],
  ['pick up the kids at 3', 'to_do', 'Pick up the kids at 3', '12.3. 15:00'],
  ['pick up the kids at 15:30 today', 'to_do', 'Pick up the kids at 15:30 today', '12.3. 15:30'],
  ['dentist tuesday 9am', 'to_meet', 'Dentist Tuesday 9am', '17.3. 9:00'],
  ['doctor tomorrow 8:15', 'to_meet', 'Doctor tomorrow 8:15', '13.3. 8:15'],
  ['waiting for Dana to send the numbers', 'to_remember', 'Waiting for Dana to send the numbers', '', 'Dana Okafor'],
  ['waiting on the plumber', 'to_remember', 'Waiting on the plumber'],
  ['why is the heating so expensive?', 'to_remember', 'Why is the heating so expensive?'],
  ['should we switch banks?', 'to_decide', 'Should we switch banks?'],
  ['what time does the shop close on sundays?', 'to_remember', 'What time does the shop close on Sundays?'],
  ['meet Dana and Zoë on friday at 2', 'to_meet', 'Meet Dana and Zoë on Friday at 2', '13.3. 14:00', 'Dana Okafor,Zoë Lindqvist'],
  [
    'ask Ольга Петрова, 王小明 and Dana for their numbers',
    'to_do',
    'Ask Ольга Петрова, 王小明 and Dana for their numbers',
    '',
    'Ольга Петрова,小明 王,Dana Okafor',
  ],
  ['review https://example.org/Report.pdf by monday', 'to_review', 'Review https://example.org/Report.pdf by Monday', '16.3. 17:00'],
  ['pay the electricity bill on the 20th', 'to_do', 'Pay the electricity bill on the 20th', '20.3. 17:00'],
  ['Mon 10am standup with Sam', 'to_meet', 'Mon 10am standup with Sam', '16.3. 10:00', "Sam O'Neill"],
  ['send the invoice to مريم by sunday', 'to_do', 'Send the invoice to مريم by Sunday', '15.3. 17:00', 'مريم حداد'],
  ['call प्रिया tomorrow', 'to_do', 'Call प्रिया tomorrow', '13.3. 17:00', 'प्रिया शर्मा'],
  ['lunch with γιώργος on friday', 'to_meet', 'Lunch with γιώργος on Friday', '13.3. 17:00', 'Γιώργος Παππάς'],
  ['email jurgen about the invoice', 'to_do', 'Email Jurgen about the invoice', '', 'Jürgen Weiß'],
  ['call Jean-Luc tomorrow', 'to_do', 'Call Jean-Luc tomorrow', '13.3. 17:00', 'Jean-Luc Martin'],
  ['thank Ana María for the flowers', 'to_do', 'Thank Ana María for the flowers', '', 'Ana María Soto'],
  ['may I leave early on friday?', 'to_remember', 'May I leave early on Friday?'],
  ['we decided to go with the blue logo', 'to_know', 'We decided to go with the blue logo'],
  ['idea: a podcast about gardens', 'to_remember', 'Idea: a podcast about gardens'],
  ['TODO fix the sink', 'to_do', 'Fix the sink'],
  ['todo: fix the sink', 'to_do', 'Fix the sink'],
  ['- [ ] buy stamps', 'to_do', 'Buy stamps'],
  ['CALL THE LANDLORD TODAY!!!', 'to_do', 'CALL THE LANDLORD TODAY!!!', '12.3. 17:00'],
  ['pls remember to take the pills at 8pm', 'to_do', 'Take the pills at 8pm', '12.3. 20:00'],
  ['remind me tomorrow at 9 to call the school', 'to_do', 'Call the school', '13.3. 9:00'],
  ['remind me in an hour to check the oven', 'to_do', 'Check the oven', '12.3. 11:30'],
  ['respond to the council letter within 10 days', 'to_respond', 'Respond to the council letter within 10 days', '22.3. 17:00'],
  ['mom called, call her back', 'to_respond', 'Mom called, call her back'],
  ['follow up with Dana next week', 'to_respond', 'Follow up with Dana next week', '16.3. 17:00', 'Dana Okafor'],
  [
    'need to renew the car insurance, it runs out on march 31',
    'to_do',
    'Renew the car insurance, it runs out on March 31',
    '31.3. 17:00',
  ],
  ['clean the garage someday', 'to_do', 'Clean the garage someday'],
  ['hand in the essay by midnight', 'to_do', 'Hand in the essay by midnight', '12.3. 23:59'],
  ['choose between the red and the green sofa', 'to_decide', 'Choose between the red and the green sofa'],
  ['look over the draft from Dana', 'to_review', 'Look over the draft from Dana', '', 'Dana Okafor'],
  ["proofread Zoe's essay by tomorrow noon", 'to_review', "Proofread Zoe's essay by tomorrow noon", '13.3. 12:00', 'Zoë Lindqvist'],
  ['discuss the holidays with mum on sunday', 'to_discuss', 'Discuss the holidays with Mum on Sunday', '15.3. 17:00'],
  ['on monday i need to bring the laptop back', 'to_do', 'On Monday I need to bring the laptop back', '16.3. 17:00'],
  ['buy: milk, eggs, bread', 'to_do', 'Buy: milk, eggs, bread'],
  ['half past four pick up the parcel', 'to_do', 'Half past four pick up the parcel', '12.3. 16:30'],
  ['day after tomorrow: put the bins out', 'to_do', 'Day after tomorrow: put the bins out', '14.3. 17:00'],
  ['prepare the slides for next tuesday', 'to_do', 'Prepare the slides for next Tuesday', '17.3. 17:00'],
  ['rent is due on 1 april', 'to_do', 'Rent is due on 1 April', '1.4. 17:00'],
  ['cancel the trial before the 18th', 'to_do', 'Cancel the trial before the 18th', '18.3. 17:00'],
  ['call +44 20 7946 0958 about the parcel', 'to_do', 'Call +44 20 7946 0958 about the parcel'],
  ['transfer 1,200.50 to the landlord', 'to_do', 'Transfer 1,200.50 to the landlord'],
  ['buy 2-3 lemons', 'to_do', 'Buy 2-3 lemons'],
  ['install version 2.3.1 on the laptop', 'to_do', 'Install version 2.3.1 on the laptop'],
  ['finish chapter 3/4 of the book', 'to_do', 'Finish chapter 3/4 of the book'],
  ['I owe Sam 20 euros', 'to_remember', 'I owe Sam 20 euros', '', "Sam O'Neill"],
  ['the package arrives on wednesday', 'to_know', 'The package arrives on Wednesday', '18.3. 17:00'],
  ['ask @Sam and @Dana who has the keys', 'to_do', 'Ask @Sam and @Dana who has the keys', '', "Sam O'Neill,Dana Okafor"],
  ['haven’t heard from the insurance, chase them friday', 'to_do', "Haven't heard from the insurance, chase them Friday", '13.3. 17:00'],
  ['get a haircut this week', 'to_do', 'Get a haircut this week', '13.3. 17:00'],
])('%s', async (text, intentClass, title, due = '', people = '') => {
  // The fixed moment is handed in, so the result doesn't depend on the day on which the tests run.
  const read = await classifyCapture(text, THURSDAY)
  // The four values are compared in one array, so a failure shows the whole reading of the
  // sentence at once. join() puts a comma without a space between the people, and the table has to
  // write them the same way, in the order in which the sentence names them. The confidence isn't
  // compared.
  expect([read.intentClass, read.title, said(read.dueAt), read.people.map((person) => person.title).join()]).toEqual([intentClass, title, due, people])
})
