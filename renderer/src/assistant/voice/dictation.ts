// Puts spoken words into the field that had the caret.
const TYPED_INPUTS = ['text', 'search', 'url', 'email', 'tel', 'number', 'password', '']

export function isDictationTarget(element: Element | null): element is HTMLElement {
  if (!(element instanceof HTMLElement) || element.closest('[data-voice-fab]')) return false
  if (element instanceof HTMLTextAreaElement) return !element.disabled && !element.readOnly
  if (element instanceof HTMLInputElement) return TYPED_INPUTS.includes(element.type) && !element.disabled && !element.readOnly
  return element.isContentEditable
}

/** As if typed: the field keeps its undo, and editors hear of it. */
function typeAtCaret(words: string): boolean {
  try {
    return document.execCommand('insertText', false, words)
  } catch {
    return false
  }
}

/** The user has gone on to another text while the words were on their way. */
export function isWritingElsewhere(target: HTMLElement | null): boolean {
  const { activeElement } = document
  return activeElement !== target && isDictationTarget(activeElement)
}

/** Whether the words are in the field. */
export function insertDictation(target: HTMLElement, text: string): boolean {
  // What is typed at the caret goes wherever that is.
  if (!text.trim() || !target.isConnected) return false
  const words = `${text.trim()} `
  if (!isWritingElsewhere(target)) {
    target.focus()
    if (typeAtCaret(words)) return true
  }
  if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return false
  const { value } = target
  // Some kinds of field tell no selection.
  const start = target.selectionStart ?? value.length
  const end = target.selectionEnd ?? value.length
  const kind = target instanceof HTMLInputElement ? HTMLInputElement : HTMLTextAreaElement
  // The field's own setter: whoever watches the value would not notice another way.
  Object.getOwnPropertyDescriptor(kind.prototype, 'value')?.set?.call(target, value.slice(0, start) + words + value.slice(end))
  target.dispatchEvent(new Event('input', { bubbles: true }))
  try {
    target.setSelectionRange(start + words.length, start + words.length)
  } catch {
    // A field for numbers has no caret to set.
  }
  return true
}
