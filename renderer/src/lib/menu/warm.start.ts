/** The first menu and the first question open as quickly as every later one. */
export function warmMenus(): void {
  const load = () => {
    void import('./OpenedMenu.tsx')
    void import('../prompt/PromptDialog.tsx')
  }
  if (typeof requestIdleCallback === 'function') requestIdleCallback(load, { timeout: 5000 })
  else setTimeout(load, 2000)
}
