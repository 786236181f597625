import { useWidgetLinkStore } from '../lib/stores/wires.ts'

/** Desks without wires need nothing of this. */
export function runWires() {
  const stop = useWidgetLinkStore.subscribe(({ links }) => {
    if (!links.length) return
    stop()
    import('./runWires.ts').then(
      ({ followWires }) => followWires(),
      (error: unknown) => console.error('[wires] they do not run', error),
    )
  })
}
