// Ascending lists of coordinates whose neighbours lie more than a tolerance apart.
const TOLERANCE = 1e-6

export function uniqSorted(values: readonly number[]): number[] {
  const sorted = values.filter(Number.isFinite).sort((a, b) => a - b)
  const kept: number[] = []
  for (const value of sorted) {
    const last = kept.at(-1)
    if (last === undefined || value - last > TOLERANCE) kept.push(value)
  }
  return kept
}

/** The first place whose value is not less than `value`, give or take the tolerance. */
export function lowerIdx(list: readonly number[], value: number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((list[middle] as number) < value - TOLERANCE) low = middle + 1
    else high = middle
  }
  return low
}

/** The last place whose value is at most `value`, give or take the tolerance; -1 without one. */
export function upperIdx(list: readonly number[], value: number): number {
  let low = 0
  let high = list.length
  while (low < high) {
    const middle = (low + high) >> 1
    if ((list[middle] as number) <= value + TOLERANCE) low = middle + 1
    else high = middle
  }
  return low - 1
}

export function findIdx(list: readonly number[], value: number): number {
  let low = 0
  let high = list.length - 1
  while (low <= high) {
    const middle = (low + high) >> 1
    const found = list[middle] as number
    if (Math.abs(found - value) <= TOLERANCE) return middle
    if (found < value) low = middle + 1
    else high = middle - 1
  }
  return -1
}
