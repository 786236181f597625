/** A field that keeps its words when it is left has to hear of that before it goes away: what is removed is told nothing any more. */
export function leaveField(panel: Element | null): void {
  const { activeElement } = document
  if (activeElement instanceof HTMLElement && activeElement !== panel && panel?.contains(activeElement)) activeElement.blur()
}
