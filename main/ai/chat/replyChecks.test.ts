import { expect, test } from 'vitest'
import { buildGreenLit, claimsCompletedWork } from './claims.ts'
import { describeAction } from './describeAction.ts'
import { buildChatResponse, dropUnlistedCitations, HELD_BUILD_QUESTION, UNBACKED_CLAIM_NOTICE } from './replyChecks.ts'
import { turnRetrieval } from './retrievalGate.ts'

const user = (content: string) => ({ role: 'user', content })
const assistant = (content: string) => ({ role: 'assistant', content })

test.each([
  [[user('Could you set up a new workspace for this?')], true],
  [[user('Turn this into a desk')], true],
  [[user('Plan my week. Then start.')], false],
  [[assistant('Shall I create it as a desk?'), user('Go ahead')], true],
  [[assistant('Want me to set up a board?'), user('let’s build it!')], true],
  [[assistant('Running is healthy.'), user('Yes')], false],
  [[assistant('Shall I create a desk?'), user('Yesterday was odd')], false],
  [[], false],
])('%j agrees to build: %s', (messages, expected) => expect(buildGreenLit(messages)).toBe(expected))

test.each([
  ['I’ve just added a table with your costs.', true],
  ['Created the checklist.', true],
  ['Done! Added two widgets.', true],
  ['Your desk is now ready.', true],
  ['I can add a table if you like.', false],
  ['You created the table last week.', false],
  ['I made a mistake.', false],
])('"%s" claims work: %s', (reply, expected) => expect(claimsCompletedWork(reply)).toBe(expected))

const build = (envelope: object, gate?: object) =>
  buildChatResponse(JSON.stringify(envelope), [], [], gate && { discovery: true, greenLit: false, supportsQuestions: true, ...gate })
const desk = { kind: 'create-task', title: 'A' }

test('in discovery nothing is created until the user agrees', () => {
  expect(build({ reply: 'Nice.', actions: [desk, desk, { kind: 'navigate-to', target: 'home' }] }, {})).toMatchObject({
    message: { content: 'Nice.\n\nI held those 2 pieces. Nothing gets created in discovery until you say the word.' },
    proposals: [{ kind: 'navigate-to' }],
    question: HELD_BUILD_QUESTION,
  })
  const question = { prompt: 'Which?', options: ['A', 'B'], allowFreeText: true }
  expect(build({ reply: '', question, actions: [desk] }, {})?.question).toEqual(question)
  expect(build({ reply: 'Nice.', actions: [desk] }, { greenLit: true })).toMatchObject({ message: { content: 'Nice.' }, proposals: [desk] })
})

test('what did not come through is told once', () => {
  const inner = { kind: 'open-url', url: 'ombrix://desk/1' }
  expect(build({ reply: 'Here.', actions: [inner] })?.message.content).toMatch(
    /^Here\.\n\n\*\*Nothing above was actually applied\.\*\* I tried one change/,
  )
  expect(build({ reply: '', actions: [{ kind: 'open-url', url: 'HTTPS://a.example' }] })).toMatchObject({
    message: { content: "Here's what I can set up:" },
    proposals: [{ kind: 'open-url' }],
  })
  expect(build({ reply: 'I added a table.', actions: [] })?.message.content).toBe(`I added a table.\n\n${UNBACKED_CLAIM_NOTICE}`)
  expect(build({ reply: '', actions: [] })).toBeNull()
  const cut = (text: string) => buildChatResponse(text, [], [])?.message.content
  expect(cut('{"reply": "The first half')).toMatch(/^The first half\n\n\*This answer was cut off before it finished/)
  expect(cut('{"reply": "Two.", "actions": [{"kind": "create-ta')).toMatch(
    /^Two\.\n\n\*\*Nothing above was actually applied\.\*\* I ran out of room/,
  )
  expect(cut('{"reply": "A "quoted" word.", "actions": []}')).toBe('A "quoted" word.')
})

test('a number that names no source is no citation', () => {
  const sources = [{ n: 1, docId: 'd', title: 'D', docType: 'doc', snippet: '' }]
  expect(dropUnlistedCitations('At 9 [1][4], `a[5]` and [6](x) [7].', sources)).toBe('At 9 [1], `a[5]` and [6](x).')
})

test.each([
  [{ kind: 'create-table', title: 'Episodes' }, 'Table — Episodes'],
  [{ kind: 'compose-mail', to: ['"Ops Team" <ops@x.example>', 'a@x.example', 'b@x.example'] }, 'Email draft → Ops Team +2'],
  [{ kind: 'compose-mail', to: ['first.last@x.example'] }, 'Email draft → First'],
  [{ kind: 'delete-widget', scope: 'everywhere', label: 'the empty sticky' }, 'Delete work widget everywhere — the empty sticky'],
  [{ kind: 'mail-action', op: 'archive', uid: 42 }, 'Mail — archive · message 42'],
  [{ kind: 'add-table-row', tableId: '$tbl-1' }, 'Table row — tbl-1'],
  [{ kind: 'navigate-to' }, 'Navigate to'],
  [{ kind: 'new_thing', title: { text: 'x'.repeat(200) } }, `New thing — ${'x'.repeat(76)}…`],
  [{ title: 'no kind' }, undefined],
])('describes %j', (action, label) => expect(describeAction(action)?.label).toBe(label))

const turn = { mode: 'discovery', text: 'And blue walls.', isFirstUserTurn: false, hasMentions: false, webEnabled: true } as const
test.each([
  [{}, 'ideation'],
  [{ mode: 'chat' }, 'chat-mode'],
  [{ hasMentions: true }, 'mentions'],
  [{ isFirstUserTurn: true }, 'seed'],
  [{ text: 'what’s next' }, 'question'],
  [{ text: 'Whatever, blue.' }, 'ideation'],
  [{ text: 'Look in our notes' }, 'workspace-signals'],
] as const)('a turn with %j is %s', (more, reason) => {
  const isIdle = reason === 'ideation'
  expect(turnRetrieval({ ...turn, ...more })).toEqual({ workspace: !isIdle, web: !isIdle, reason })
})
