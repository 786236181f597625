// How the pictures of the real window keep up with a hand.
import type { Browser, Page } from 'playwright-core'

export const pause = (ms: number) => new Promise((done) => setTimeout(done, ms))

export interface Pace {
  /** From picture to picture: the middle, the slowest of twenty, the slowest of the first ones. */
  frame: number
  late: number
  first: number
  /** Of the page's own code, for each picture. */
  script: number
}

export async function watchPace(page: Page, act: (step: number) => Promise<unknown>, steps = 30): Promise<Pace> {
  const devtools = await page.context().newCDPSession(page)
  // The page's own time on the processor, whatever else the machine does.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const scriptMs = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? Number.NaN)
  }
  await page.evaluate(`(() => {
    const seen = globalThis.__seen = { gaps: [], on: true }
    let last = performance.now()
    const tick = (now) => { seen.gaps.push(now - last); last = now; if (seen.on) requestAnimationFrame(tick) }
    requestAnimationFrame(tick)
  })()`)
  const before = await scriptMs()
  for (let step = 0; step < steps; step++) {
    await act(step)
    await pause(12)
  }
  const script = (await scriptMs()) - before
  const gaps = (await page.evaluate('(__seen.on = false, __seen.gaps)')) as number[]
  await devtools.detach()
  const sorted = gaps.toSorted((a, b) => a - b)
  const at = (share: number) => sorted[Math.floor(sorted.length * share)] ?? Number.NaN
  return { frame: at(0.5), late: at(0.95), first: Math.max(...gaps.slice(0, 6)), script: script / gaps.length }
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** In microseconds, as are the two lengths: by the clock, and on the processor. */
  ts: number
  dur?: number
  tdur?: number
}
const TRACED = ['blink.user_timing', 'disabled-by-default-devtools.timeline']

/**
 * The longest time for which one task held the page from its mark "watched" on. Only what it had of the processor counts: where others
 * need the machine, or it stands still, the page is not to blame.
 */
export async function watchHolds<Told>(page: Page, act: () => Promise<Told>): Promise<{ told: Told; longest: number }> {
  const devtools = await (page.context().browser() as Browser).newBrowserCDPSession()
  const events: TraceEvent[] = []
  devtools.on('Tracing.dataCollected', ({ value }) => {
    for (const event of value) events.push(event as unknown as TraceEvent)
  })
  await devtools.send('Tracing.start', { traceConfig: { includedCategories: TRACED } })
  const told = await act()
  const whole = new Promise((done) => devtools.once('Tracing.tracingComplete', done))
  await devtools.send('Tracing.end')
  await whole
  await devtools.detach()
  const mark = events.find(({ name }) => name === 'watched')
  const held = events.filter(({ name, pid, tid, ts }) => name === 'RunTask' && pid === mark?.pid && tid === mark.tid && ts >= mark.ts)
  const longest = held.length ? Math.max(...held.map(({ dur = 0, tdur = 0 }) => Math.min(dur, tdur))) / 1000 : Number.NaN
  return { told, longest }
}
