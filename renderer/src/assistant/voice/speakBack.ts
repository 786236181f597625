// An answer to a spoken question is read aloud, if the user wants that and the computer has a voice of its own.
import { provideSpeech } from '../store/speech.ts'

let isAwaited = false

/** Whoever speaks is not talked over. */
export function listenInstead(): void {
  isAwaited = false
  globalThis.speechSynthesis?.cancel()
}
export function awaitSpokenAnswer(): void {
  isAwaited = true
}

function speak(answer: string, isOn: boolean): void {
  const wanted = isAwaited && isOn && answer
  isAwaited = false
  const speech = globalThis.speechSynthesis
  if (!wanted || !speech) return
  // Other voices send the text to a service.
  const own = speech.getVoices().filter((voice) => voice.localService)
  const voice = own.find((one) => one.lang === navigator.language) ?? own.find((one) => one.default) ?? own[0]
  if (!voice) return
  const words = new SpeechSynthesisUtterance(answer)
  words.voice = voice
  speech.speak(words)
}
export const offerToSpeak = (): void => provideSpeech(speak)
