// Master pages: what repeats on every page that uses them.
import type { DesignBody, DesignMaster, DesignPage } from './types.ts'

/** It is edited at once. */
export function addMaster(design: DesignBody): DesignBody {
  const masters = design.masters ?? []
  const ids = new Set(masters.map(({ id }) => id))
  const names = new Set(masters.map(({ name }) => name))
  let number = masters.length + 1
  while (ids.has(`master-${number}`)) number++
  let letter = 0
  while (letter < 25 && names.has(`Master ${String.fromCharCode(65 + letter)}`)) letter++
  const made: DesignMaster = { id: `master-${number}`, name: `Master ${String.fromCharCode(65 + letter)}`, elements: [] }
  return { ...design, masters: [...masters, made], editingMasterId: made.id }
}

export const renameMaster = (design: DesignBody, id: string, name: string): DesignBody => {
  const own = name.trim()
  return own
    ? { ...design, masters: (design.masters ?? []).map((master) => (master.id === id ? { ...master, name: own } : master)) }
    : design
}

/** Its pages are left on the first one. */
export function deleteMaster(design: DesignBody, id: string): DesignBody {
  const pages = design.pages.map((page): DesignPage => {
    if (page.masterId !== id) return page
    const { masterId: _, ...rest } = page
    return rest
  })
  const masters = (design.masters ?? []).filter((master) => master.id !== id)
  return { ...design, pages, masters, editingMasterId: design.editingMasterId === id ? null : design.editingMasterId }
}

/** Null: the page has none. */
export const assignMaster = (design: DesignBody, index: number, masterId: string | null): DesignBody => ({
  ...design,
  pages: design.pages.map((page, at) => (at === index ? { ...page, masterId } : page)),
})
