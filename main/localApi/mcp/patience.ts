// Clients give up after a minute, take that for a failure and do the thing again.
const LONGEST_MS = 50_000

/** Null when the work goes on for longer than a client waits. */
export async function withinPatience<T>(work: Promise<T>, longest = LONGEST_MS): Promise<T | null> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<null>((done) => {
    timer = setTimeout(() => done(null), longest)
  })
  // Nobody waits for it any more then, and its failure is told where it is stored.
  work.catch(() => {})
  try {
    return await Promise.race([work, late])
  } finally {
    clearTimeout(timer)
  }
}
