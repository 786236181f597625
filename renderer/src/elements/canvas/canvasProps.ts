// What a canvas of elements is given, and what it tells its host.
import type { ReactNode } from 'react'
import type { Ends } from '../../../../shared/slides/arrange.ts'
import type { Box, Slide, SlideElement, SlideTheme, TextElement } from '../../../../shared/slides/types.ts'
import type { ElementHost } from '../host.ts'
import type { ElementViewProps } from '../view/ElementView.tsx'
import type { Marks } from '../view/MarkedText.tsx'
import type { Opening } from '../words/WordsField.tsx'
import type { CellPlace } from './CellEditor.tsx'
import type { SnapLines } from './snap.ts'

export interface Point {
  x: number
  y: number
}
export interface Placing {
  kind: string
  defaultW: number
  defaultH: number
}
export interface SlideCanvasProps {
  slide: Slide
  theme: SlideTheme
  /** Of the surface, in style lengths. */
  width: number
  logicalW?: number
  logicalH?: number
  /** How far elements may be moved over the edge, where they stay in sight. */
  outside?: number
  selectedIds: ReadonlySet<string>
  /** Where the words go that are typed. */
  host: ElementHost
  /** The text, shape or table whose words are being changed. */
  editing: string | null
  /** How that began. */
  opening?: Opening | undefined
  /** `pressed`: the place on the screen. */
  onEditing: (id: string | null, pressed?: Point) => void
  onSelect: (id: string | null, additive: boolean) => void
  onSelectMany: (ids: readonly string[]) => void
  onUpdateElement: (id: string, box: Partial<Box>) => void
  /** Without it lines keep their ends. */
  onMoveLine?: (id: string, ends: Ends) => void
  onMoveMany: (ids: readonly string[], dx: number, dy: number) => void
  /** While the cell at that place is being typed. Without it the cells of tables can only be looked at. */
  onSetCells?: (id: string, cells: string[][], at: CellPlace) => void
  marksFor?: (element: SlideElement) => Marks | undefined
  /** Drawn beneath, and never reached. */
  underlay?: readonly SlideElement[]
  extraSnap?: Partial<SnapLines>
  lockedIds?: ReadonlySet<string>
  overlay?: ReactNode
  /** True when the host edits this text itself. */
  onEditRequest?: (element: TextElement, at: Point) => boolean
  placing?: Placing | null
  /** The ends only when they were drawn. */
  onPlace?: (kind: string, box: Box, ends?: Ends) => void
  embedsInteractive?: boolean
  /** What a work widget on the slide may do there. */
  embedActions?: (element: SlideElement) => Pick<ElementViewProps, 'onDisplayChange' | 'onRemove'>
  readOnly?: boolean
}

export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Handle = (typeof HANDLES)[number]
