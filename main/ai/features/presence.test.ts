/*
 * Runs the quiet line and the trail summary against a test database and a scripted model, with
 * only Date faked so that timers keep running. The scripted replies are used up in the order they
 * were given, so the calls in the test can't change places. While the trail is empty neither
 * feature asks the model, which leaves all three replies for the later calls.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../db/testing.ts'
import { recordActivity } from '../../db/trail.ts'
import { answerWith } from '../runtime/testing/index.ts'
import { generatePresenceNarration } from './presence.ts'
import { summarizeRecentTrail } from './trailSummary.ts'

const start = new Date(2026, 5, 12, 9).getTime()
let workspace: TestDatabase
let client: ReturnType<typeof answerWith>
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: start })
  workspace = openTestDatabase()
  client = answerWith(['"Third draft open."', 'skip', 'You wrote the price list.'])
})
afterEach(() => {
  client.end()
  workspace.end()
  vi.useRealTimers()
})
const asked = () => String(client.bodies.at(-1)?.messages[0]?.content)

test('what was done lately is told, and only when something was', async () => {
  expect(await generatePresenceNarration(null, [])).toEqual({ ok: true, skip: true })
  expect(await summarizeRecentTrail(null, start)).toMatchObject({ ok: true, eventCount: 0 })
  expect(client.bodies).toHaveLength(0)

  recordActivity({ kind: 'chat_sent', payload: { preview: 'Prices' } })
  expect(await generatePresenceNarration(null, ['Hello.'])).toEqual({ ok: true, line: 'Third draft open.' })
  expect(asked()).toMatch(/actively working on this session.*- chat_sent: .*- "Hello\."/s)
  // Twelve minutes is past the ten-minute idle limit but inside the twenty-minute window, so the
  // event is still found and only the wording changes.
  vi.setSystemTime(start + 12 * 60_000)
  expect(await generatePresenceNarration(null, [])).toEqual({ ok: true, skip: true })
  expect(asked()).toContain('has been idle for 12 minutes')
  expect(await summarizeRecentTrail(null, start)).toEqual({ ok: true, summary: 'You wrote the price list.', eventCount: 1 })
})
