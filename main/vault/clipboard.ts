// Copied secrets leave the clipboard again. The core keeps the time, so that neither a closed screen nor a locked vault stops it.
import { platform } from '../platform/contract.ts'

const TEXT = 'text/plain'
const LONGEST = 5 * 60_000

let copied: { text: string; timer: NodeJS.Timeout } | null = null
let stopWaitingForQuit: (() => void) | null = null

const write = (text: string) => platform().clipboard.write([{ type: TEXT, bytes: new TextEncoder().encode(text) }])

export async function copyForAWhile(text: string, ms: number): Promise<void> {
  await write(text)
  clearTimeout(copied?.timer)
  const timer = setTimeout(() => void clearCopied(), Math.min(Math.max(ms, 0), LONGEST))
  copied = { text, timer }
  stopWaitingForQuit ??= platform().life.onQuit(clearCopied)
}

/** What the user has copied since stays. */
export async function clearCopied(): Promise<void> {
  if (!copied) return
  const { text, timer } = copied
  clearTimeout(timer)
  copied = null
  stopWaitingForQuit?.()
  stopWaitingForQuit = null
  try {
    const now = await platform().clipboard.read(TEXT, Buffer.byteLength(text) + 1)
    if (now && Buffer.from(now).toString('utf8') === text) await write('')
  } catch (error) {
    console.error('[vault] a copied secret may still be on the clipboard:', error instanceof Error ? error.message : error)
  }
}
