// Contents are a list of headings as they were called when the list was made.

export interface ContentsEntry {
  level: number
  text: string
}

/** For each entry the heading that it was made of, also when that is called otherwise by now; nothing for those that are gone. */
export function headingsOfContents<Heading extends ContentsEntry>(
  entries: readonly ContentsEntry[],
  headings: readonly Heading[],
): (Heading | undefined)[] {
  const left = new Map<string, Heading[]>()
  for (const heading of headings) {
    const name = heading.text.trim()
    left.set(name, [...(left.get(name) ?? []), heading])
  }
  const found = entries.map(({ text }) => left.get(text.trim())?.shift())
  const taken = new Set(found)
  const places = new Map(headings.map((heading, place) => [heading, place]))
  // One that was renamed stands where it stood: next after the heading of the entry before.
  let next = 0
  for (const [index, { level }] of entries.entries()) {
    const renamed = headings[next]
    if (!found[index] && renamed && !taken.has(renamed) && renamed.level === level) found[index] = renamed
    const own = found[index]
    if (own) next = (places.get(own) ?? 0) + 1
  }
  return found
}
