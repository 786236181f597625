// The selected elements of a page. The same question has the same answer, so that whoever shows it is not drawn anew.
import type { SlideElement } from '../../../shared/slides/types.ts'

const NONE: readonly SlideElement[] = []
const known = new WeakMap<readonly SlideElement[], { selected: ReadonlySet<string>; chosen: readonly SlideElement[] }>()

export function chosenAmong(elements: readonly SlideElement[], selected: ReadonlySet<string>): readonly SlideElement[] {
  if (!selected.size) return NONE
  const last = known.get(elements)
  if (last?.selected === selected) return last.chosen
  const chosen = elements.filter(({ id }) => selected.has(id))
  known.set(elements, { selected, chosen })
  return chosen
}
