// Before its user goes elsewhere: a script in an endless loop would never let that happen, and once the way has begun nobody could end it.
const ANSWERS_MS = 2000
/** Long, since it costs the site its way back. */
const ENDS_MS = 5000

interface Site {
  ask(): Promise<unknown>
  endScript(): Promise<unknown>
  /** The next page is on its way. Until it comes, no site answers. */
  isUnderway(): boolean
  remove(): void
}

/** False when nothing has come after a while, not even a refusal. */
const isAnswered = (question: Promise<unknown>, within: number): Promise<boolean> =>
  Promise.race([
    question.then(
      () => true,
      () => true,
    ),
    new Promise<boolean>((done) => setTimeout(done, within, false)),
  ])

export async function letGo({ ask, endScript, isUnderway, remove }: Site): Promise<void> {
  if (isUnderway() || (await isAnswered(ask(), ANSWERS_MS)) || isUnderway()) return
  // One that asks its user without end hears of nothing else.
  if (!(await isAnswered(endScript(), ENDS_MS)) && !isUnderway()) remove()
}
