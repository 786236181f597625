// A chat text may hold a task: everything behind "@focus" is captured, what stands before it is sent.
export interface FocusCapture {
  mode: 'none' | 'leading' | 'inline'
  captureText: string
  messageText: string
}
const MENTION = /(?<![\p{L}\p{M}\p{N}_@])@(?:focus|attention)(?![\p{L}\p{M}\p{N}_])[:,]?/iu

export function parseFocusCapture(text: string): FocusCapture {
  const found = MENTION.exec(text)
  if (!found) return { mode: 'none', captureText: '', messageText: text }
  const messageText = text.slice(0, found.index).trim()
  const captureText = text.slice(found.index + found[0].length).trim()
  return { mode: messageText ? 'inline' : 'leading', captureText, messageText }
}

/** Whether what is typed after an "@" is on its way to being the capture. */
export function isFocusCaptureQuery(query: string): boolean {
  const typed = query.trim().toLowerCase()
  return typed !== '' && ['focus', 'attention'].some((name) => name.startsWith(typed))
}
