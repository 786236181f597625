// How the keys lead through an open menu with one further list.
import type { OfficeMenuEntry, OfficeMenuItem, OfficeSubmenu } from './types.ts'

export interface MenuPosition {
  row: number
  /** The row of the further list; null while that is not used. */
  inner: number | null
}

export const isUsable = (entry: OfficeMenuEntry | undefined): boolean =>
  !!entry && (entry.kind === 'item' ? !entry.disabled : entry.kind === 'submenu')

/** A further list holds items only. */
export const itemsOf = (submenu: OfficeSubmenu) => submenu.items.filter((entry) => entry.kind === 'item')

/** The next row that can be used, around the end. */
export function stepTo(entries: readonly OfficeMenuEntry[], from: number, step: number): number {
  for (let count = 1; count <= entries.length; count++) {
    const start = from < 0 && step < 0 ? 0 : from
    const index = (((start + step * count) % entries.length) + entries.length) % entries.length
    if (isUsable(entries[index])) return index
  }
  return -1
}

/** The menu closes when nothing says otherwise. */
export interface MenuMove {
  at?: MenuPosition
  /** To the next or the previous menu of the bar. */
  side?: 1 | -1
  chosen?: OfficeMenuItem
}

export function moveByKey(key: string, entries: readonly OfficeMenuEntry[], at: MenuPosition): MenuMove {
  const current = entries[at.row]
  const inside = at.inner !== null && current?.kind === 'submenu' ? itemsOf(current) : null
  const chosen = inside ? inside[at.inner ?? -1] : current
  switch (key) {
    case 'ArrowDown':
    case 'ArrowUp': {
      const step = key === 'ArrowDown' ? 1 : -1
      return { at: inside ? { ...at, inner: stepTo(inside, at.inner ?? -1, step) } : { row: stepTo(entries, at.row, step), inner: null } }
    }
    case 'Home':
      return { at: { row: stepTo(entries, -1, 1), inner: null } }
    case 'End':
      return { at: { row: stepTo(entries, 0, -1), inner: null } }
    case 'Escape':
      return inside ? { at: { ...at, inner: null } } : {}
    case 'ArrowLeft':
      return inside ? { at: { ...at, inner: null } } : { side: -1 }
    case 'ArrowRight':
    case 'Enter':
    case ' ':
      if (chosen?.kind === 'submenu') return { at: { ...at, inner: stepTo(itemsOf(chosen), -1, 1) } }
      if (key === 'ArrowRight') return { side: 1 }
      return chosen?.kind === 'item' && !chosen.disabled ? { chosen } : { at }
  }
  // A letter leads to the next row that begins with it.
  const found = [...entries.keys()]
    .map((index) => (index + at.row + 1) % entries.length)
    .find((index) => {
      const entry = entries[index]
      return isUsable(entry) && entry?.kind !== 'sep' && entry?.label.toLowerCase().startsWith(key.toLowerCase())
    })
  return { at: found === undefined || inside ? at : { row: found, inner: null } }
}
