// Several screens show different days of one store at the same time: it holds everything between the first and the last of them.
interface Range {
  from: number
  to: number
}

/** The returned function asks for a range and gives the way to let go of it. */
export function makeRangeClaims(load: (from: number, to: number) => Promise<unknown>, tag: string) {
  const claims = new Set<Range>()
  return (from: number, to: number): (() => void) => {
    const own = { from, to }
    claims.add(own)
    const all = [...claims]
    load(Math.min(...all.map((one) => one.from)), Math.max(...all.map((one) => one.to))).catch((error) => console.error(tag, error))
    return () => void claims.delete(own)
  }
}
