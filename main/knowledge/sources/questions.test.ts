// Questions as people ask them, to a workspace in which each has one answer: it must be found, and little else.
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createDocument } from '../../db/documents.ts'
import { createNode } from '../../db/nodes.ts'
import { createRows, createTable } from '../../db/tables.ts'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { createWidget } from '../../db/widgets.ts'
import { sweepDocumentChunks, sweepWidgetChunks } from '../chunks/index.ts'
import { createKnowledge } from '../entries/index.ts'
import { retrieveSources } from './index.ts'

const LEAST_FOUND = 18
const MOST_SOURCES_EACH = 1.5

const DOCUMENTS: Record<string, string> = {
  'Venue contract':
    'The barn is ours from Friday noon to Sunday at ten. Cancellation is free until 1 March; after that half of the rent is due. Music ends at one in the morning.',
  'Catering offer':
    'Nord Catering serves a dinner of four courses for 48 euros per person, drinks included. Children under six eat for free.',
  'Travel notes':
    'The nearest station is Lindau. A shuttle bus leaves from there at 14:10 and 15:10. There are 40 parking spaces behind the barn.',
  'Speech draft': 'Dear family, dear friends, we met in the rain at a bus stop, and neither of us had an umbrella.',
  'Honeymoon in Norway': 'Ferry to Bergen on Tuesday, two nights in the Hotel Fjordblick, then the night train to Oslo.',
  'Band agreement': 'The Riverside Four play three sets of 45 minutes. Jonas, who leads the band, takes 900 euros and wants a warm meal.',
}
/** Of other matters, with words that any question may have. */
const OTHERS: Record<string, string> = {
  'Quarterly review': 'What the laptops cost went up by a third per person. People want pictures of the new office until March.',
  'Kiln manual': 'A firing takes nine hours. When the end is reached, the second fan delivers cold air for a long time.',
  'Staff party': 'Music from a playlist, food for everybody, and a room that we do not have to rent.',
  'Move to the new office': 'The cars of the movers arrive at eight. Guests are to use the door at the back.',
}
const NOTES: Record<string, string> = {
  'Florist notes': 'Greta Blum: peonies and eucalyptus, 450 euros, delivered on Saturday at nine.',
  Photographer: 'Mia Lund asks 1,200 euros for eight hours, pictures within four weeks.',
  'Dress fitting': 'Second fitting at Atelier Rosa on 12 April. Bring the shoes.',
  Rings: 'Engraving takes ten days. Pick them up at Juwelier Stern.',
  Allergies: 'Tom: nuts. Aunt Vera: gluten. Little Ida: milk.',
}
const QUESTIONS: readonly [question: string, source: string][] = [
  ['How much is the florist?', 'Florist notes'],
  ['What does the photographer cost?', 'Photographer'],
  ['Where can guests park?', 'Travel notes'],
  ['How many cars can park there?', 'Travel notes'],
  ['What does Jonas charge?', 'Band agreement'],
  ['Until when can we cancel the venue?', 'Venue contract'],
  ['What does the catering cost per person?', 'Catering offer'],
  ['When does the music have to end?', 'Venue contract'],
  ['Which station do people arrive at?', 'Travel notes'],
  ['When are the flowers delivered?', 'Florist notes'],
  ['Who is allergic to nuts?', 'Allergies'],
  ['When is the second dress fitting?', 'Dress fitting'],
  ['How long does the engraving of the rings take?', 'Rings'],
  ['Which hotel do we have in Bergen?', 'Honeymoon in Norway'],
  ['How long does the band play?', 'Band agreement'],
  ['Do children eat for free?', 'Catering offer'],
  ['When will we get the pictures from Mia?', 'Photographer'],
  ['What is the wifi password at the barn?', 'Wifi at the barn'],
  ['How many chairs did we rent?', 'Rentals'],
]

let workspace: TestDatabase
beforeEach(() => {
  workspace = openTestDatabase()
})
afterEach(() => workspace.end())

test('the answer to an ordinary question is found by its words and their forms, with little beside it', async () => {
  const taskId = createNode({ kind: 'task', title: 'Wedding' }).id
  for (const [title, text] of Object.entries({ ...DOCUMENTS, ...OTHERS })) {
    createDocument({ docType: 'doc', title, body: { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text }] }] } })
  }
  for (const [title, content] of Object.entries(NOTES)) createWidget({ taskId, kind: 'note', title, content })
  createKnowledge({ title: 'Wifi at the barn', body: 'Network Scheune, password kirschbaum7.' })
  const columns = ['Item', 'Count'].map((label) => ({ id: label, label, type: 'text-short' as const, config: {} }))
  const table = createTable({ taskId, title: 'Rentals', schema: { columns } }).id
  createRows(table, [{ cells: { Item: 'Chairs', Count: '80' } }, { cells: { Item: 'Benches', Count: '6' } }])
  await sweepDocumentChunks()
  await sweepWidgetChunks()

  const missed: string[] = []
  let sources = 0
  for (const [question, wanted] of QUESTIONS) {
    const found = (await retrieveSources(question)).map(({ title }) => title)
    sources += found.length
    if (!found.includes(wanted)) missed.push(`${question} ${found.join(', ')}`)
  }
  expect(missed.length, missed.join('\n')).toBeLessThanOrEqual(QUESTIONS.length - LEAST_FOUND)
  expect(sources / QUESTIONS.length).toBeLessThanOrEqual(MOST_SOURCES_EACH)
})
