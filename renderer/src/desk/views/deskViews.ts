// Other ways to look at a desk than the canvas: list, table, gallery, compact view, board, tiles.
import type { ComponentType } from 'react'

/** What the user chose for the desk; null is the canvas. It covers the desk and reads the open desk from the stores. */
export function useDeskView(_deskId: string): ComponentType | null {
  return null
}
