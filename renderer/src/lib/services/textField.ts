// Working inside a plain text field as if the user typed, so that its own undo knows every step.

const COPIED = (
  'font font-size letter-spacing word-spacing line-height text-transform text-indent text-align tab-size direction ' +
  'padding-top padding-right padding-bottom padding-left border-top-width border-right-width border-bottom-width border-left-width ' +
  'border-style box-sizing word-break overflow-wrap'
).split(' ')

/** Replaces a range, by default the selection, and leaves the caret behind the new text or selects part of it. */
export function typeInto(field: HTMLTextAreaElement | HTMLInputElement, text: string, range?: readonly [number, number]) {
  field.focus()
  if (range) field.setSelectionRange(...range)
  const start = field.selectionStart ?? field.value.length
  const end = field.selectionEnd ?? start
  // The only way that the field's own undo takes it.
  const done = text ? document.execCommand('insertText', false, text) : start === end || document.execCommand('delete')
  if (done) return
  field.setRangeText(text, start, end, 'end')
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText', data: text }))
}

/** The marks that lines of a list and a table begin with. A single line with a number may as well be a date: "1. Mai". */
const MARKED = /^(?:[-*] |\[[ xX]\] |\d+\. .*\n|\|)/
const ANY_MARKED = new RegExp(MARKED, 'm')

/** Lines with marks stay lines of their own beside the words at that place. */
export function typeLines(field: HTMLTextAreaElement, text: string, range?: readonly [number, number]) {
  const [start, end] = range ?? [field.selectionStart, field.selectionEnd]
  const isAtStart = /(?:^|\n)$/.test(field.value.slice(0, start))
  const isAtEnd = /^(?:\n|$)/.test(field.value.slice(end))
  const before = !isAtStart && isAtEnd && MARKED.test(text) ? '\n' : ''
  const behind = isAtStart && !isAtEnd && ANY_MARKED.test(text) ? '\n' : ''
  typeInto(field, before + text + behind, range)
}

/** Makes the field's text another one by typing what differs. */
export function retype(field: HTMLTextAreaElement, next: string) {
  const { value } = field
  const shorter = Math.min(value.length, next.length)
  let start = 0
  while (start < shorter && value[start] === next[start]) start++
  let same = 0
  while (same < shorter - start && value.at(-1 - same) === next.at(-1 - same)) same++
  typeInto(field, next.slice(start, next.length - same), [start, value.length - same])
}

/** The place in the text under a point of the screen. */
export function caretOffsetAtPoint(field: HTMLTextAreaElement, x: number, y: number): number | null {
  const rect = field.getBoundingClientRect()
  if (!rect.width || !rect.height || !document.caretRangeFromPoint) return null
  const mirror = document.createElement('div')
  try {
    const style = getComputedStyle(field)
    for (const name of COPIED) mirror.style.setProperty(name, style.getPropertyValue(name))
    // Zoomed places give the field another size on the screen than in its style.
    const scale = rect.width / (field.offsetWidth || rect.width)
    Object.assign(mirror.style, {
      position: 'fixed',
      left: '0',
      top: '0',
      width: `${rect.width / scale}px`,
      height: `${rect.height / scale}px`,
      transformOrigin: '0 0',
      transform: `translate(${rect.left}px, ${rect.top}px) scale(${scale})`,
      whiteSpace: 'pre-wrap',
      overflowWrap: 'break-word',
      overflow: 'hidden',
      color: 'transparent',
      background: 'transparent',
      borderColor: 'transparent',
      opacity: '0',
      zIndex: '2147483647',
      // Without pointer events the point would not be found in it.
      pointerEvents: 'auto',
    })
    mirror.textContent = `${field.value}\u200b`
    document.body.append(mirror)
    mirror.scrollTop = field.scrollTop
    mirror.scrollLeft = field.scrollLeft
    const inside = (value: number, from: number, to: number) => Math.min(to - 1, Math.max(from + 1, value))
    const range = document.caretRangeFromPoint(inside(x, rect.left, rect.right), inside(y, rect.top, rect.bottom))
    if (range?.startContainer !== mirror.firstChild) return null
    return Math.min(field.value.length, Math.max(0, range.startOffset))
  } catch {
    return null
  } finally {
    mirror.remove()
  }
}

/** Into the field, with the caret where somebody has pressed, else behind the text. */
export function focusAt(field: HTMLTextAreaElement, point: { x: number; y: number } | null) {
  field.focus({ preventScroll: true })
  const offset = (point && caretOffsetAtPoint(field, point.x, point.y)) ?? field.value.length
  field.setSelectionRange(offset, offset)
}

/** The `ref` of a field that opens with words in it: one goes on behind them. */
export const goOnBehind = (field: HTMLTextAreaElement | null) => field?.setSelectionRange(field.value.length, field.value.length)

/** Where a place of the text stands on the screen. */
export function caretPoint(field: HTMLTextAreaElement | HTMLInputElement, caret: number): { left: number; top: number; bottom: number } {
  const rect = field.getBoundingClientRect()
  const style = getComputedStyle(field)
  const scale = rect.width / (field.offsetWidth || rect.width || 1)
  const mirror = document.createElement('div')
  for (const name of COPIED) mirror.style.setProperty(name, style.getPropertyValue(name))
  Object.assign(mirror.style, {
    position: 'fixed',
    left: '-9999px',
    top: '0',
    width: `${field.offsetWidth}px`,
    visibility: 'hidden',
    whiteSpace: field instanceof HTMLTextAreaElement ? 'pre-wrap' : 'pre',
    overflowWrap: 'break-word',
  })
  const marker = document.createElement('span')
  marker.textContent = field.value.slice(caret) || '.'
  mirror.append(field.value.slice(0, caret), marker)
  document.body.append(mirror)
  const { offsetLeft, offsetTop } = marker
  mirror.remove()
  const line = Number.parseFloat(style.lineHeight) || 1.2 * Number.parseFloat(style.fontSize)
  const top = rect.top + (offsetTop - field.scrollTop) * scale
  return { left: rect.left + (offsetLeft - field.scrollLeft) * scale, top, bottom: top + line * scale }
}
