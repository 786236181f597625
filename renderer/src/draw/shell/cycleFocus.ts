// From one region of the studio to the next by a single key: ribbon, tool rail, canvas.
const TABS = '[data-testid=draw-ribbon]'
const RAIL = '[data-testid=draw-rail]'

export function cycleFocus(root: HTMLElement): void {
  const now = document.activeElement
  const [ribbon, rail] = [TABS, RAIL].map((region) => root.querySelector(region))
  const find = (region: Element | null | undefined, ...wanted: string[]) =>
    wanted.map((selector) => region?.querySelector<HTMLElement>(selector)).find(Boolean)
  const next = ribbon?.contains(now)
    ? find(rail, 'button[tabindex="0"]:enabled', 'button:enabled')
    : rail?.contains(now)
      ? find(root, '[data-draw-canvas]')
      : find(ribbon, '[role=tab][aria-selected=true]', '[role=tab]')
  next?.focus({ preventScroll: true })
}
