// The layer of the open desk that holds its live web pages; null while no desk is shown.
let layer: HTMLElement | null = null
const listeners = new Set<(layer: HTMLElement | null) => void>()

export const deskWebLayer = (): HTMLElement | null => layer

export function setDeskWebLayer(next: HTMLElement | null) {
  layer = next
  for (const run of listeners) run(next)
}

export function onDeskWebLayer(run: (layer: HTMLElement | null) => void): () => void {
  listeners.add(run)
  return () => listeners.delete(run)
}

let kept: () => boolean = () => false
/** Whether sites would lose their pages if the desk's elements went. */
export const hasDeskPages = (): boolean => kept()
export function provideDeskPages(has: () => boolean) {
  kept = has
}
