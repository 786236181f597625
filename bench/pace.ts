// How the pictures of the real window keep up with a hand.
import type { Page } from 'playwright-core'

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
