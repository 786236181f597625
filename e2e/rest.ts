// What a person waits for without thinking of it.
import type { Page } from 'playwright-core'

/** Everything that moved has come to rest. The sidebar folds beside a document that has just opened, and all of it glides along. */
export const atRest = (page: Page): Promise<unknown> =>
  page.evaluate(`new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))).then(() =>
    Promise.allSettled(document.getAnimations()
      .filter(({ effect, playState }) => playState === 'running' && Number.isFinite(effect.getComputedTiming().endTime))
      .map(({ finished }) => finished)))`)

/** Presses where `from` is and lets go at `to`, with what lies under the pointer drawn each time, as for a hand. */
export async function dragTo(page: Page, from: readonly [number, number], to: readonly [number, number]): Promise<void> {
  await page.mouse.move(...from)
  await atRest(page)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 6 })
  await atRest(page)
  await page.mouse.up()
}
