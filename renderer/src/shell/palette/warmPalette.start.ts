/** The first press shows the palette at once. */
export function warmPalette(): void {
  globalThis.requestIdleCallback?.(() => void import('./PaletteOverlay.tsx'), { timeout: 2000 })
}
