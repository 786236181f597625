/** The first press shows the settings at once. */
export function warmSettings(): void {
  globalThis.requestIdleCallback?.(() => void import('./SettingsPanel.tsx'), { timeout: 4000 })
}
