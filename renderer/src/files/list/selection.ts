// What a click or an arrow key makes of a selection.

export interface Selection {
  ids: string[]
  focus: string | null
  /** Where a range begins. */
  anchor: string | null
}

const range = (visible: readonly string[], from: number, to: number) => visible.slice(Math.min(from, to), Math.max(from, to) + 1)

/** With `toggle` the entry joins or leaves; with `extend` everything up to it is chosen. */
export function clickSelection(
  visible: readonly string[],
  { ids, focus, anchor }: Selection,
  clicked: string,
  { toggle, extend }: { toggle: boolean; extend: boolean },
): Selection {
  const from = visible.indexOf(anchor ?? focus ?? '')
  if (extend && from >= 0) {
    const chosen = range(visible, from, visible.indexOf(clicked))
    return { ids: toggle ? [...new Set([...ids, ...chosen])] : chosen, focus: clicked, anchor: visible[from] ?? clicked }
  }
  if (!toggle) return { ids: [clicked], focus: clicked, anchor: clicked }
  const rest = ids.filter((id) => id !== clicked)
  return ids.includes(clicked)
    ? { ids: rest, focus: rest.at(-1) ?? null, anchor: clicked }
    : { ids: [...ids, clicked], focus: clicked, anchor: clicked }
}

/** An endless step goes to the first or the last. */
export function moveKeyboardSelection(visible: readonly string[], { focus, anchor }: Selection, step: number, extend: boolean): Selection {
  if (!visible.length) return { ids: [], focus: null, anchor: null }
  const before = visible.indexOf(focus ?? '')
  const wanted = before < 0 && Number.isFinite(step) ? (step > 0 ? 0 : visible.length - 1) : before + step
  const at = Math.max(0, Math.min(visible.length - 1, wanted))
  const next = visible[at] ?? null
  if (!extend) return { ids: next ? [next] : [], focus: next, anchor: next }
  const known = visible.indexOf(anchor ?? '')
  const from = known >= 0 ? known : before >= 0 ? before : at
  return { ids: range(visible, from, at), focus: next, anchor: visible[from] ?? null }
}

const PAUSE = 700
/** Letters typed in one go look for a name that begins with them. */
export function typeAhead(before: { text: string; time: number }, letter: string, time: number): { text: string; time: number } {
  return { text: (time - before.time <= PAUSE ? before.text : '') + letter.toLowerCase(), time }
}
