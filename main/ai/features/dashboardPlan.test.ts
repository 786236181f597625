import { expect, test } from 'vitest'
import { answerWith } from '../runtime/testing/index.ts'
import { refineDashboardPlan } from './dashboardPlan.ts'

const catalogue = [{ id: 'agenda', name: 'Agenda', column: 'main', sizes: ['md', 'lg'], blurb: 'Today' }]
const asked = { surfaceLabel: 'Home', answers: 'Too many meetings', catalogue, current: [{ widget: 'agenda', size: 'md' }] }

test.each([
  [
    '{"widgets":[{"widget":"agenda","size":"lg","reason":"Your day."},{"size":"sm"},7],"note":" Calm. "}',
    { ok: true, widgets: [{ widget: 'agenda', size: 'lg', reason: 'Your day.' }], note: 'Calm.' },
  ],
  ['{"widgets":[{"size":"sm"}]}', { ok: false, error: 'The model did not name any widgets.' }],
  ['{"widgets":[]}', { ok: false, error: 'The model did not return an arrangement.' }],
  ['I would add a clock.', { ok: false, error: 'Could not read the model’s answer.' }],
])('%s', async (reply, result) => {
  answerWith([reply])
  expect(await refineDashboardPlan(asked)).toEqual(result)
})

test('without cards nobody is asked', async () => {
  answerWith([])
  expect(await refineDashboardPlan({ ...asked, catalogue: [] })).toMatchObject({ ok: false })
})
