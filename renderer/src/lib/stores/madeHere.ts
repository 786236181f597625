// Which widgets this window has put on a desk. What somebody else adds to a shared one must not take the keyboard.
const made = new Set<string>()

export function noteMadeHere(id: string): void {
  made.add(id)
}
export const isMadeHere = (id: string): boolean => made.has(id)
