// A call and a meeting both want the microphone, so there is one of them at a time. Whoever begins says so here.
let talk: symbol | null = null

export const isTalking = (): boolean => talk !== null

/** null while somebody talks already; else what ends it. */
export function beginTalking(): (() => void) | null {
  if (talk) return null
  const own = Symbol('talk')
  talk = own
  return () => {
    if (talk === own) talk = null
  }
}

const listeners = new Set<() => void>()
/** Another voice is about to be heard in this window: whoever records what the computer plays has to stop. */
export function onVoices(run: () => void): () => void {
  listeners.add(run)
  return () => void listeners.delete(run)
}
export function tellVoices(): void {
  for (const run of [...listeners]) run()
}
