// The words of the saved pieces that stand live in open texts, for whoever counts or searches these.
const texts = new Map<string, string>()
const listeners = new Set<(id: string) => void>()

export const textOfShownSnippet = (id: string): string => texts.get(id) ?? ''

export function noteShownText(id: string, text: string): void {
  if (texts.get(id) === text) return
  texts.set(id, text)
  for (const run of listeners) run(id)
}

/** Returns what ends it. */
export function onShownSnippet(run: (id: string) => void): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}
