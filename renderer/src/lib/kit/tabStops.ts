// What the Tab key reaches, in the order of the page.

const REACHABLE = 'a[href], [contenteditable="true"], input, textarea, select, button, [tabindex]:not([tabindex="-1"])'

const isUsable = (element: HTMLElement) =>
  !element.matches(':disabled, [aria-disabled="true"], [type="hidden"], [tabindex="-1"]') &&
  !element.closest('[hidden], [inert]') &&
  (element.checkVisibility?.({ visibilityProperty: true }) ?? true)

export const tabStops = (inside: Element, selector = REACHABLE): HTMLElement[] =>
  [...inside.querySelectorAll<HTMLElement>(selector)].filter(isUsable)
