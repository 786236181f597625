/**
 * What a text field holds is written into the page at every letter, and each time the browser begins a new step of the field's own undo.
 * Written only between words, one press takes back a word.
 */
export function undoByWords(): () => void {
  const { prototype } = HTMLTextAreaElement
  const own = Object.getOwnPropertyDescriptor(prototype, 'defaultValue')
  if (!own?.set) return () => {}
  Object.defineProperty(prototype, 'defaultValue', {
    ...own,
    set(this: HTMLTextAreaElement, text: string) {
      const isInWord = document.activeElement === this && /\S/.test(this.value.charAt(this.selectionStart - 1))
      if (!isInWord) own.set?.call(this, text)
    },
  })
  return () => Object.defineProperty(prototype, 'defaultValue', own)
}
