// The room that footnotes take at the foot of their page.
import type { Node } from '@tiptap/pm/model'

/** Sizes of the notes on paper, as `shared/writing/paperLook.ts` has them. */
const NOTE_LOOK = 'font:400 12px/18px Inter,system-ui,sans-serif;white-space:break-spaces;overflow-wrap:anywhere'
/** The line above the first, the room before it, and what the printer's rounding may take. */
const HEAD = 23

/** The texts of the footnotes in a block, from a place in it on. */
export function notesIn(node: Node, from = 0): string[] {
  const notes: string[] = []
  node.descendants((one, at) => {
    // Places in the document count from before the block, these from inside.
    if (one.type.name === 'footnote' && at + 1 >= from) notes.push(String(one.attrs.text ?? ''))
  })
  return notes
}

export class NoteRoom {
  readonly #text: HTMLElement
  #heights = new Map<string, number>()
  #width = 0

  constructor(text: HTMLElement) {
    this.#text = text
  }

  forget(): void {
    this.#heights.clear()
  }

  #heightOf(note: string): number {
    const { offsetWidth: width } = this.#text
    if (width !== this.#width) this.forget()
    this.#width = width
    const known = this.#heights.get(note)
    if (known !== undefined) return known
    const copy = document.createElement('p')
    copy.style.cssText = `position:absolute;visibility:hidden;width:${width}px;${NOTE_LOOK}`
    // Their numbers are nearly as wide as each other.
    copy.textContent = `[10] ${note}`
    // Beside the text: in it, the editor would take it for something typed.
    this.#text.parentElement?.append(copy)
    const height = copy.offsetHeight
    copy.remove()
    this.#heights.set(note, height)
    return height
  }

  /** What the foot of a page takes once these have joined it. */
  add(foot: number, notes: readonly string[]): number {
    return notes.reduce((sum, note) => (sum || HEAD) + this.#heightOf(note), foot)
  }
}
