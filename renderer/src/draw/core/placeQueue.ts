// Files that wait to be put into the drawing.
import type { DrawBox, DrawNode } from '../../../../shared/draw/doc/types.ts'

export interface PlaceReport {
  name: string
  lines: readonly string[]
}
export interface PlacedAsset {
  dataUrl: string
  w?: number
  h?: number
}
export interface PlaceItem {
  /** Of the file. */
  name: string
  /** What kind of file it is: "SVG", "image". */
  label: string
  /** In units of the drawing. */
  size: { w: number; h: number }
  /** The address of a picture that shows it while it is being placed. */
  preview?: string
  report?: readonly string[]
  make(box: DrawBox): { nodes: readonly DrawNode[]; assets: Readonly<Record<string, PlacedAsset>> }
}
export interface PlaceQueue {
  /** The next one first. */
  items: readonly PlaceItem[]
  /** As a locked layer to draw over. */
  template: boolean
  reports: readonly PlaceReport[]
}
