// Where two versions of a text differ.

/** The stretch of the old text in whose place other words stand now. */
export function findChange(old: string, text: string): { from: number; to: number; words: string } {
  const shorter = Math.min(old.length, text.length)
  let from = 0
  while (from < shorter && old[from] === text[from]) from++
  let end = 0
  while (end < shorter - from && old[old.length - 1 - end] === text[text.length - 1 - end]) end++
  return { from, to: old.length - end, words: text.slice(from, text.length - end) }
}
