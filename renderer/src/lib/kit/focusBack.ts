// Gives the focus back to where it was before something opened: without scrolling, and with the words selected there.

interface Place {
  element: Element | null
  range: Range | null
}
let latest: Place | null = null

/** Call it before the opened thing takes the focus: while it is first rendered. */
export function rememberFocus(): () => void {
  const element = document.activeElement
  const selection = getSelection()
  // What a menu's row opens goes back to where the menu was called from, since the menu itself is leaving.
  const place: Place =
    latest && element?.closest('[data-context-menu]') ? latest : { element, range: selection?.rangeCount ? selection.getRangeAt(0) : null }
  latest = place
  return () => {
    const { element, range } = place
    if (!(element instanceof HTMLElement) || !element.isConnected || element === document.body || element === document.activeElement) return
    element.focus({ preventScroll: true })
    if (!element.isContentEditable || !range?.startContainer.isConnected) return
    getSelection()?.removeAllRanges()
    getSelection()?.addRange(range)
  }
}
