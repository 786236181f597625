// What a ribbon puts away when it is too narrow: first the menus, then tabs from the right.

export const RIBBON_CHROME = 72
export const FOLDED_MENUS = 40
export const MORE_TABS = 72

export interface RibbonWidths {
  available: number
  menuWidth: number
  chrome: number
  /** Tabs to keep are the active one and those of a selection. */
  tabs: readonly { id: string; width: number; keep: boolean }[]
}

export function foldRibbonTabs({ available, menuWidth, chrome, tabs }: RibbonWidths): { foldMenus: boolean; folded: string[] } {
  const all = tabs.reduce((sum, tab) => sum + tab.width, 0)
  if (menuWidth + all + chrome <= available) return { foldMenus: false, folded: [] }
  let need = FOLDED_MENUS + all + chrome
  if (need <= available) return { foldMenus: true, folded: [] }
  need += MORE_TABS
  const folded = new Set<string>()
  for (const tab of tabs.toReversed()) {
    if (need <= available) break
    if (tab.keep) continue
    folded.add(tab.id)
    need -= tab.width
  }
  return { foldMenus: true, folded: tabs.filter((tab) => folded.has(tab.id)).map((tab) => tab.id) }
}
