/** The next Tab begins there, and until then the keys are those of the screen. */
export function skipTo(place: HTMLElement | null): void {
  if (!place) return
  place.tabIndex = -1
  place.focus({ preventScroll: true })
  place.blur()
  place.removeAttribute('tabindex')
}
