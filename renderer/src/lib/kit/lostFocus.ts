// A control that goes away or is disabled when it is pressed leaves the focus on the page, and the panel around it hears no more keys.
// The panel on top takes them back.

const panels: HTMLElement[] = []
/** Those that are open, the one on top last. */
export const openPanels = (): readonly HTMLElement[] => [...panels]

/** As by the user's own key: a dialog with changes still asks. */
export const pressEscapeIn = (panel: HTMLElement) =>
  void panel.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true }))

function onKey(event: KeyboardEvent) {
  const top = panels.at(-1)
  if (!top || event.target !== document.body || (event.key !== 'Tab' && event.key !== 'Escape')) return
  top.focus()
  // Tab goes on from there by itself.
  if (event.key === 'Tab') return
  event.preventDefault()
  event.stopImmediatePropagation()
  pressEscapeIn(top)
}

/** Returns what ends it. */
export function takeLostKeys(panel: HTMLElement): () => void {
  if (!panels.length) addEventListener('keydown', onKey, true)
  panels.push(panel)
  return () => {
    panels.splice(panels.indexOf(panel), 1)
    if (!panels.length) removeEventListener('keydown', onKey, true)
  }
}
