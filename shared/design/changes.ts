// Changes to what a design shows: its open page, or the master that is being edited. The open page stands in the body a second time, and
// every change keeps both the same.
import type { Fill } from '../slides/types.ts'
import type { DesignBody, DesignElement, DesignMaster, DesignPage } from './types.ts'

/** With those pages, and that one open. */
export function withPages(design: DesignBody, pages: readonly DesignPage[], activePage = design.activePage): DesignBody {
  const at = Math.max(0, Math.min(activePage, pages.length - 1))
  const page = pages[at]
  if (!page) return design
  return { ...design, pages: [...pages], activePage: at, background: page.background, elements: page.elements }
}

export const goToPage = (design: DesignBody, index: number): DesignBody =>
  index === design.activePage && design.editingMasterId === null
    ? design
    : withPages({ ...design, editingMasterId: null }, design.pages, index)

/** The later design, open at what is different in it; where a page has only gone, as it was. */
export function openAtChange(before: DesignBody, after: DesignBody): DesignBody {
  const known = new Set(before.pages)
  const isChanged = (page: DesignPage | undefined) => !!page && !known.has(page)
  if (isChanged(after.pages[after.activePage]) && after.editingMasterId === null) return after
  const page = after.pages.findIndex(isChanged)
  if (page >= 0) return goToPage(after, page)
  const master = after.masters?.find((one, at) => one !== before.masters?.[at])
  return master ? { ...after, editingMasterId: master.id } : after
}

export const editedMaster = ({ masters, editingMasterId }: Pick<DesignBody, 'masters' | 'editingMasterId'>): DesignMaster | undefined =>
  editingMasterId === null ? undefined : masters?.find(({ id }) => id === editingMasterId)

/** The page or master on the canvas. */
export interface Shown {
  id: string
  elements: DesignElement[]
  background: Fill
}
const shownMasters = new WeakMap<DesignMaster, Shown>()
/** The same page or master gives the same answer. */
export function shownOf(design: DesignBody): Shown {
  const master = editedMaster(design)
  if (!master) return design.pages[design.activePage] ?? { id: '', elements: design.elements, background: design.background }
  const known = shownMasters.get(master) ?? {
    id: master.id,
    elements: master.elements,
    background: master.background ?? design.background,
  }
  shownMasters.set(master, known)
  return known
}

/** `id`: a page or a master; without it the one on the canvas. */
export function changeShown(
  design: DesignBody,
  change: (shown: Shown) => Partial<Pick<Shown, 'elements' | 'background'>>,
  id = shownOf(design).id,
): DesignBody {
  const master = design.masters?.find((one) => one.id === id)
  if (master) {
    const next = { ...master, ...change({ id, elements: master.elements, background: master.background ?? design.background }) }
    return { ...design, masters: design.masters?.map((one) => (one === master ? next : one)) ?? [] }
  }
  const at = design.pages.findIndex((page) => page.id === id)
  const page = design.pages[at]
  return page ? withPages(design, design.pages.with(at, { ...page, ...change(page) })) : design
}

/** Wherever they stand, on pages and masters. */
export function allElements({ pages, masters = [] }: Pick<DesignBody, 'pages' | 'masters'>): DesignElement[] {
  return [...pages, ...masters].flatMap(({ elements }) => elements)
}

/** On every page and every master. What did not change stays the same object. */
export function changeEverywhere(design: DesignBody, change: (element: DesignElement) => DesignElement): DesignBody {
  const changeIn = <Holder extends { elements: DesignElement[] }>(holder: Holder): Holder => {
    const elements = holder.elements.map(change)
    return elements.every((element, at) => element === holder.elements[at]) ? holder : { ...holder, elements }
  }
  const pages = design.pages.map(changeIn)
  const masters = design.masters?.map(changeIn)
  return withPages({ ...design, ...(masters && { masters }) }, pages)
}
