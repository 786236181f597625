import { namesIn, partsOfNames } from '../../../../shared/cellValues.ts'
import { newId } from '../../../../shared/newId.ts'
import type { SelectOption } from '../../../../shared/records/table.ts'

/** Answers refer to the ids: a choice keeps its id under a new name, and one that somebody chose is never dropped or renamed. */
export function readOptions(text: string, before: readonly SelectOption[], used: ReadonlySet<unknown>) {
  const old = before.map(({ label }) => label)
  const names = namesIn(text, partsOfNames(old), (name) => old.includes(name.trim()))
  const labels = [...new Set(names.map((name) => name.trim()))].filter(Boolean)
  const options = labels.map((label, at): SelectOption => {
    const known = before.find((option) => option.label === label)
    if (known) return known
    // Written over in its place. What somebody answered must not become another word.
    const inPlace = before.length === labels.length ? before[at] : undefined
    const isFree = inPlace && (!used.has(inPlace.id) || inPlace.label.toLowerCase() === label.toLowerCase())
    return isFree && !labels.includes(inPlace.label) ? { ...inPlace, label } : { id: `o-${newId()}`, label }
  })
  const ids = new Set(options.map(({ id }) => id))
  const chosen = before.filter(({ id }) => used.has(id) && !ids.has(id))
  return { options: [...options, ...chosen], kept: chosen.map(({ label }) => label) }
}
