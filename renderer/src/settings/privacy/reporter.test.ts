import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import { reportWhileSignedIn } from './reporter.ts'
import { allowSharing } from './switches.ts'

const sent: [path: string, body: Record<string, unknown>][] = []
let accepts = true
let crashes: string[] = []
let end = () => {}
const hours = (count: number) => vi.advanceTimersByTimeAsync(count * 3_600_000)

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  sent.length = 0
  accepts = true
  crashes = Array.from({ length: 120 }, (_, index) => `crash ${index}`)
  Object.assign(cloudEndpoints, { httpUrl: 'https://account.example/' })
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    sent.push([new URL(address).pathname, JSON.parse(body)])
    return new Response('{}', { status: accepts ? 200 : 503 })
  })
  answerCalls({
    ai: { collectTelemetry: () => ({ widgetTotal: 4 }) },
    crash: {
      unforwarded: (limit) => crashes.slice(0, limit).map((id) => ({ id, message: id }) as never),
      markForwarded: (ids) => {
        crashes = crashes.filter((id) => !ids.includes(id))
      },
    },
  })
  end = reportWhileSignedIn()
})
afterEach(() => {
  end()
  useAccountStore.setState({ sessionToken: null })
  for (const name of ['usage', 'crashes'] as const) allowSharing(name, false)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('nothing leaves without a sign-in or with both switches off', async () => {
  allowSharing('usage', true)
  await hours(7)
  allowSharing('usage', false)
  useAccountStore.setState({ sessionToken: 'token' })
  await hours(7)
  dispatchEvent(new Event('focus'))
  await hours(1)
  expect(sent).toEqual([])
})

test('crash reports go in the order of their age, fifty at a time, and wait when they are refused', async () => {
  allowSharing('crashes', true)
  accepts = false
  useAccountStore.setState({ sessionToken: 'token' })
  await vi.advanceTimersByTimeAsync(9000)
  expect([sent.length, crashes.length]).toEqual([1, 120])
  accepts = true
  await hours(6)
  await hours(6)
  expect(sent.map(([path, { crashes: rows, consent }]) => [path, (rows as unknown[]).length, consent])).toEqual([
    ['/crash', 50, true],
    ['/crash', 50, true],
    ['/crash', 50, true],
  ])
  expect(crashes[0]).toBe('crash 100')
})

test('a switch that is turned off stops attempts that are already under way', async () => {
  allowSharing('usage', true)
  accepts = false
  useAccountStore.setState({ sessionToken: 'token' })
  await vi.advanceTimersByTimeAsync(8000 + 5000 + 100)
  expect(sent.map(([path]) => path)).toEqual(['/telemetry', '/telemetry'])
  allowSharing('usage', false)
  await hours(7)
  expect(sent).toHaveLength(2)
})

test('the account hears of the switches once, and of each change', async () => {
  useCapabilitiesStore.setState({ account_privacy: true })
  useAccountStore.setState({ sessionToken: 'token' })
  await vi.advanceTimersByTimeAsync(10)
  useAccountStore.setState({ sessionToken: null })
  useCapabilitiesStore.setState({ account_privacy: true })
  useAccountStore.setState({ sessionToken: 'token' })
  await vi.advanceTimersByTimeAsync(10)
  allowSharing('usage', true)
  await vi.advanceTimersByTimeAsync(10)
  expect(sent).toEqual([
    ['/account/privacy', { usageData: false, crashReports: false }],
    ['/account/privacy', { usageData: true, crashReports: false }],
  ])
  useCapabilitiesStore.setState({ account_privacy: false })
})
