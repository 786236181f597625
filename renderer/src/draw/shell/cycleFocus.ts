// From one region of the studio to the next by a single key: ribbon, tool rail, canvas.
const TABS = '[data-testid=draw-ribbon]'
const RAIL = '[data-testid=draw-rail]'
/** From the buttons of these Escape leads back to the drawing, and leaves what is selected there. */
export const AROUND = `${TABS}, ${RAIL}, [data-panel-id], [data-testid=draw-status]`

export const focusCanvas = (root: HTMLElement) => root.querySelector<HTMLElement>('[data-draw-canvas]')?.focus({ preventScroll: true })

export function cycleFocus(root: HTMLElement): void {
  const now = document.activeElement
  const [ribbon, rail] = [TABS, RAIL].map((region) => root.querySelector(region))
  const find = (region: Element | null | undefined, ...wanted: string[]) =>
    wanted.map((selector) => region?.querySelector<HTMLElement>(selector)).find(Boolean)
  if (rail?.contains(now)) focusCanvas(root)
  else if (ribbon?.contains(now)) find(rail, 'button[tabindex="0"]:enabled', 'button:enabled')?.focus()
  else find(ribbon, '[role=tab][aria-selected=true]', '[role=tab]')?.focus()
}
