// Copied secrets leave the clipboard by themselves: after their time, or when the window closes.
import { api } from '../lib/api/index.ts'
import { onFlush } from '../lib/link/flush.ts'

// A hidden window is asked to save as well, and the copied text is about to be pasted then.
let closing = false
addEventListener('beforeunload', () => {
  closing = true
})
onFlush(() => closing && api.vault.clearCopied())

export const copySecret = (text: string, seconds: number): Promise<void> => api.vault.copyForAWhile(text, seconds * 1000)
