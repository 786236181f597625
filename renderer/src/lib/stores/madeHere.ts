// What this window has just made. What somebody else adds to a shared desk must not take the keyboard.
const made = new Map<string, number>()

export function noteMadeHere(id: string): void {
  made.set(id, Date.now())
}
/** By Undo or Redo: the next of these keys is for the desk as well, and not for the widget's field. */
export const noteBroughtBack = (id: string): unknown => made.delete(id)
export const isMadeHere = (id: string): boolean => made.has(id)

const JUST_MS = 15_000
/** Whoever opens it now has asked for it, and types its name or its first words next. Says so once. */
export function takeJustMade(id: string): boolean {
  const isNew = Date.now() - (made.get(id) ?? 0) < JUST_MS
  if (isNew) made.set(id, 0)
  return isNew
}
