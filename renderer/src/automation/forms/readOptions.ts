import { newId } from '../../../../shared/newId.ts'
import type { SelectOption } from '../../../../shared/records/table.ts'

/** Answers refer to the ids: a choice keeps its id under a new name, and one that somebody chose is never dropped. */
export function readOptions(text: string, before: readonly SelectOption[], used: ReadonlySet<unknown>) {
  const labels = [...new Set(text.split(',').map((label) => label.trim()))].filter(Boolean)
  const options = labels.map((label, at): SelectOption => {
    const known = before.find((option) => option.label === label)
    if (known) return known
    // Written over in its place.
    const old = before.length === labels.length ? before[at] : undefined
    return old && !labels.includes(old.label) ? { ...old, label } : { id: `o-${newId()}`, label }
  })
  const ids = new Set(options.map(({ id }) => id))
  const chosen = before.filter(({ id }) => used.has(id) && !ids.has(id))
  return { options: [...options, ...chosen], kept: chosen.map(({ label }) => label) }
}
