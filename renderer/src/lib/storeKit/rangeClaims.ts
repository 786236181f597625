// Several screens show different days of one store at the same time: it holds everything between the first and the last of them.
interface Range {
  from: number
  to: number
}

/** The returned function asks for a range and gives the way to let go of it. */
export function makeRangeClaims(load: (from: number, to: number) => Promise<unknown>, tag: string) {
  const claims = new Set<Range>()
  let asking = false
  const ask = () => {
    asking = false
    const all = [...claims]
    if (!all.length) return
    load(Math.min(...all.map((one) => one.from)), Math.max(...all.map((one) => one.to))).catch((error) => console.error(tag, error))
  }
  return (from: number, to: number): (() => void) => {
    const own = { from, to }
    claims.add(own)
    // A screen that appears asks in several places at once: one answer serves them all.
    if (!asking) queueMicrotask(ask)
    asking = true
    return () => void claims.delete(own)
  }
}
