// What the user has marked on the screen: "this" in a question means it. Writing the question takes the marking itself away, so it is
// kept from before.
import { cutText } from '../../../../shared/cutText.ts'
import { markedContent } from '../../lib/services/markedContent.ts'
import { createWindowStore } from '../../lib/storeKit/createWindowStore.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

const FIELD = '[data-assistant-field]'
const BLOCKS = 'p, li, tr, div, br, pre, blockquote, h1, h2, h3, h4, h5, h6'
const MOST_MARKED = 6000

/** Goes with the next question. */
export const useMarkedStore = createWindowStore<{ text: string }>(() => ({ text: '' }))

let range: Range | null = null
const elementOf = (node: Node | null) => (node instanceof Element ? node : (node?.parentElement ?? null))

function textOf(marked: Range): string {
  const copy = document.createElement('div')
  copy.append(marked.cloneContents())
  for (const block of copy.querySelectorAll(BLOCKS)) block.append('\n')
  return (copy.textContent ?? '').replace(/\n{2,}/g, '\n').trim()
}

export function forgetMarked(): void {
  range = null
  useMarkedStore.setState({ text: '' })
}
/** For a question that leaves now. */
export function takeMarked(): string {
  const { text } = useMarkedStore.getState()
  forgetMarked()
  return text
}

export function followMarked(): void {
  document.addEventListener('selectionchange', () => {
    const selection = getSelection()
    const place = elementOf(selection?.anchorNode ?? null)
    if (!selection?.rangeCount || !place?.closest('main') || place.closest(FIELD)) return
    if (!selection.isCollapsed) range = selection.getRangeAt(0).cloneRange()
    else if (range || useMarkedStore.getState().text) forgetMarked()
  })
  document.addEventListener('focusin', ({ target }) => {
    // What lies in the vault is never sent.
    if (!(target instanceof Element && target.closest(FIELD)) || useViewStore.getState().view.kind === 'vault') return
    const text = cutText((range && textOf(range)) || markedContent(), MOST_MARKED)
    if (text !== useMarkedStore.getState().text) useMarkedStore.setState({ text })
  })
  useViewStore.subscribe(({ view }, before) => {
    if (view !== before.view) forgetMarked()
  })
}
