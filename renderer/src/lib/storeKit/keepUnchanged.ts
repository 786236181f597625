/** A record that was read anew and is as it was stays the same object, and a list of them the same list: nothing is drawn again. */
export function keepUnchanged<Entry extends { id: string }>(before: Entry[], next: Entry[]): Entry[] {
  const known = new Map(before.map((entry) => [entry.id, entry]))
  const kept = next.map((entry) => {
    const old = known.get(entry.id)
    return old && JSON.stringify(old) === JSON.stringify(entry) ? old : entry
  })
  return kept.length === before.length && kept.every((entry, at) => entry === before[at]) ? before : kept
}
