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
