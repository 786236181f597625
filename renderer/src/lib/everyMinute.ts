const OFTEN = 5000
const minuteNow = () => Math.floor(Date.now() / 60_000)

/**
 * Runs with each new minute of the clock, and soon after the computer has slept. A timer of a whole minute stands still meanwhile, and the
 * screen would go by yesterday for the first minute of the day.
 */
export function everyMinute(run: () => void): () => void {
  let last = minuteNow()
  const timer = setInterval(() => {
    if (minuteNow() === last) return
    last = minuteNow()
    run()
  }, OFTEN)
  return () => clearInterval(timer)
}
