/** Whatever has the keyboard lets it go. */
export function letGo(): void {
  const { activeElement } = document
  if (!(activeElement instanceof HTMLElement)) return
  activeElement.blur()
  if (document.activeElement !== activeElement) return
  // On the calendar sign of a date, `blur` does nothing; on the first part of the date it does.
  activeElement.focus({ preventScroll: true })
  activeElement.blur()
}

/** A field that keeps its words when it is left has to hear of that before it goes away: what is removed is told nothing any more. */
export function leaveField(panel: Element | null): void {
  const { activeElement } = document
  if (activeElement !== panel && panel?.contains(activeElement)) letGo()
}
