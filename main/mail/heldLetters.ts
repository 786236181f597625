// Letters that wait a little before they go, so that an undo can still hold them back. The window sends them itself when their time
// has come; if it closes before, or the application ends, they go from here.
import { platform } from '../platform/contract.ts'

/** For the window, which is to be first. */
const GRACE_MS = 5000
const LONGEST_MS = 10 * 60_000

interface Held {
  timer: NodeJS.Timeout
  send(): Promise<unknown>
}
const held = new Map<string, Held>()
let stopWaitingForQuit: (() => void) | null = null

/** Takes the place of what was held under that id. */
export function holdLetters(id: string, ms: number, send: () => Promise<unknown>): void {
  releaseLetters(id)
  const timer = setTimeout(() => void sendHeld(id), Math.min(Math.max(ms, 0), LONGEST_MS) + GRACE_MS)
  held.set(id, { timer, send })
  stopWaitingForQuit ??= platform().life.onQuit(() => Promise.all([...held.keys()].map(sendHeld)))
}

/** False when they have gone, or were never held. */
export function releaseLetters(id: string): boolean {
  clearTimeout(held.get(id)?.timer)
  const wasHeld = held.delete(id)
  if (!held.size) {
    stopWaitingForQuit?.()
    stopWaitingForQuit = null
  }
  return wasHeld
}

async function sendHeld(id: string): Promise<void> {
  const letters = held.get(id)
  if (!letters || !releaseLetters(id)) return
  await letters.send().catch((error) => console.error('[mail] a held message could not be sent:', error))
}
