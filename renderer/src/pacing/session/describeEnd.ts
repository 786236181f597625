const FIVE = 300

/** "2 × five minutes done." as long as all were five minutes, else the time they were meant to take together. */
export function describeEnd(earlier: readonly { planned: number }[], planned: number): string {
  const all = [...earlier.map((part) => part.planned), planned]
  if (all.every((seconds) => seconds === FIVE)) return all.length === 1 ? 'Five minutes done.' : `${all.length} × five minutes done.`
  return `${Math.round(all.reduce((sum, seconds) => sum + seconds, 0) / 60)} minutes done.`
}
