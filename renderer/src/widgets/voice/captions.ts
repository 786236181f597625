// Words that appear while somebody speaks. Only where the browser hears them on this device: nothing is sent anywhere.
interface Phrase {
  readonly isFinal: boolean
  readonly [index: number]: { readonly transcript: string }
}
interface Recogniser extends EventTarget {
  lang: string
  continuous: boolean
  interimResults: boolean
  processLocally: boolean
  onresult: ((event: { results: ArrayLike<Phrase> }) => void) | null
  start(): void
  abort(): void
}
interface RecogniserClass {
  new (): Recogniser
  available?(wanted: { langs: string[]; processLocally: boolean }): Promise<string>
}

/** Returns what ends them; null where this device cannot hear by itself. */
export async function startCaptions(show: (caption: string) => void): Promise<(() => void) | null> {
  const Recognition = (globalThis as { SpeechRecognition?: RecogniserClass }).SpeechRecognition
  const lang = navigator.language || 'en-US'
  const state = await Recognition?.available?.({ langs: [lang], processLocally: true }).catch(() => null)
  if (!Recognition || state !== 'available') return null
  const recogniser = Object.assign(new Recognition(), { lang, continuous: true, interimResults: true, processLocally: true })
  recogniser.onresult = ({ results }) => {
    const phrases = Array.from(results)
    const textOf = (phrase: Phrase) => phrase[0]?.transcript ?? ''
    const final = phrases.filter(({ isFinal }) => isFinal).map((phrase) => `${textOf(phrase)} `)
    const interim = phrases.findLast(({ isFinal }) => !isFinal)
    show((final.join('') + (interim ? textOf(interim) : '')).trim())
  }
  recogniser.start()
  return () => recogniser.abort()
}
