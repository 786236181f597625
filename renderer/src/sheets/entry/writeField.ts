/** Puts a text into a field that has the focus, with the caret where typing goes on. */
export function writeField(field: HTMLTextAreaElement, text: string, caret: number): void {
  field.value = text
  field.focus({ preventScroll: true })
  field.setSelectionRange(caret, caret)
}
