// Pages are added, copied, moved and taken away.

import { withPages } from './changes.ts'
import { type DesignContent, freshCopies } from './copies.ts'
import { newPage, withoutLooseStories } from './threads.ts'
import type { DesignBody, DesignPage } from './types.ts'

export const addPage = (design: DesignBody): DesignBody =>
  withPages({ ...design, editingMasterId: null }, [...design.pages, newPage(design)], design.pages.length)

/** Its text becomes stories of their own: frames that stayed in those of the original would push all text behind them on. */
export function duplicatePage(design: DesignBody, index: number): DesignBody {
  const page = design.pages[index]
  if (!page) return design
  const content: DesignContent = { elements: page.elements, ...(design.stories && { stories: design.stories }) }
  const { elements, stories } = freshCopies(content, { x: 0, y: 0 })
  const copy: DesignPage = { ...page, id: newPage(design).id, elements }
  const next = { ...design, editingMasterId: null, ...(Object.keys(stories).length && { stories: { ...design.stories, ...stories } }) }
  return withPages(next, design.pages.toSpliced(index + 1, 0, copy), index + 1)
}

/** The last one stays. */
export function deletePage(design: DesignBody, index: number): DesignBody {
  if (design.pages.length < 2 || !design.pages[index]) return design
  const { activePage } = design
  const open = activePage > index || activePage === design.pages.length - 1 ? activePage - 1 : activePage
  return withoutLooseStories(withPages({ ...design, editingMasterId: null }, design.pages.toSpliced(index, 1), open))
}

/** Indexes of the pages that lie side by side. The first page of a bound document stands alone, at the right. */
export function spreadsOf({ pages, facing }: Pick<DesignBody, 'pages' | 'facing'>): number[][] {
  const all = pages.map((_, index) => index)
  if (!facing) return all.map((index) => [index])
  return [all.slice(0, 1), ...all.slice(1).flatMap((index, at) => (at % 2 ? [] : [all.slice(index, index + 2)]))].filter(
    ({ length }) => length,
  )
}
