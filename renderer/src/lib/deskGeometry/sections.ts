// How large a section is: always as large as what it holds, whatever size its record has.
import { LAYOUT_GAP } from '../../../../shared/placement/overlaps.ts'
import { ICON_TILE_SIZE, layoutWidgetsInMode } from '../../../../shared/placement/sections.ts'
import type { Rect } from '../../../../shared/placement/types.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { startSizeFor, type WidgetSize } from '../../../../shared/widgetSizes.ts'

export const SECTION_INSET = 48
export const SECTION_LAYOUTS = [
  { id: 'free', label: 'Free', icon: 'dashboard' },
  { id: 'stacks', label: 'Stack', icon: 'layers' },
  { id: 'grid', label: 'Grid', icon: 'grid_view' },
  { id: 'icons', label: 'Icons', icon: 'apps' },
  { id: 'list', label: 'List', icon: 'list' },
] as const
export type SectionLayout = (typeof SECTION_LAYOUTS)[number]['id']
export const SECTION_PALETTE = ['#6366f1', '#0ea5e9', '#10b981', '#f59e0b', '#ec4899', '#8b5cf6', '#14b8a6', '#ef4444'] as const

const LIST_WIDTH = 300
const NARROWEST = 204
const LOWEST = 44
const START = startSizeFor('section') ?? { width: 740, height: 340 }

export const normaliseSectionLayout = (value: string | null | undefined): SectionLayout =>
  SECTION_LAYOUTS.find((layout) => layout.id === value)?.id ?? 'free'

/** The colour for a new section: the first that no other has. */
export const nextSectionColour = (inUse: readonly (string | null)[]): string =>
  SECTION_PALETTE.find((colour) => !inUse.includes(colour)) ?? SECTION_PALETTE[0]

function innerWidth(children: readonly Rect[], layout: SectionLayout): number {
  if (layout === 'list') return LIST_WIDTH
  if (layout !== 'icons') return 0
  const columns = Math.max(3, Math.ceil(Math.sqrt(children.length)))
  return columns * (ICON_TILE_SIZE + LAYOUT_GAP) - LAYOUT_GAP
}

/** One rectangle for each child, in the section's content. */
export const sectionCells = (children: readonly Rect[], layout: SectionLayout): Rect[] =>
  layoutWidgetsInMode(layout, children, innerWidth(children, layout))

export function sectionSizeFor(children: readonly Rect[], layout: SectionLayout): WidgetSize {
  // In a free layout and while it is empty there must be room to put something down.
  const least = layout === 'free' || !children.length ? START : { width: 0, height: 0 }
  let width = Math.max(NARROWEST, innerWidth(children, layout), least.width - 2 * SECTION_INSET)
  let height = Math.max(LOWEST, least.height - 2 * SECTION_INSET)
  for (const cell of sectionCells(children, layout)) {
    width = Math.max(width, cell.x + cell.width)
    height = Math.max(height, cell.y + cell.height)
  }
  return { width: Math.ceil(width) + 2 * SECTION_INSET, height: Math.ceil(height) + 2 * SECTION_INSET }
}

export const childrenOf = <T extends Pick<Widget, 'parentSectionId' | 'archived'>>(sectionId: string, widgets: readonly T[]): T[] =>
  widgets.filter((widget) => widget.parentSectionId === sectionId && !widget.archived)

/** What is taken along with the chosen widgets: sections come first, and bring what stands in them. Nobody comes twice. */
export function takenAlong<T extends Pick<Widget, 'id' | 'kind' | 'parentSectionId' | 'archived'>>(
  chosen: readonly T[],
  widgets: readonly T[],
): { loose: T[]; within: T[] } {
  const sections = chosen.filter(({ kind }) => kind === 'section')
  const within = sections.flatMap(({ id }) => childrenOf(id, widgets))
  const inside = new Set(within.map(({ id }) => id))
  return { loose: [...sections, ...chosen.filter(({ id, kind }) => kind !== 'section' && !inside.has(id))], within }
}

type Standing = Pick<Widget, 'id' | 'kind' | 'x' | 'y' | 'width' | 'height' | 'pinned' | 'archived' | 'parentSectionId' | 'layout'>

/** Its rectangle on the desk as drawn; a section with the size its children give it. */
export function drawnRect<T extends Standing>(widget: T, widgets: readonly T[]): Rect {
  const { x, y, width, height } = widget
  if (widget.kind !== 'section') return { x, y, width, height }
  return { x, y, ...sectionSizeFor(childrenOf(widget.id, widgets), normaliseSectionLayout(widget.layout)) }
}

/** Widgets that stand on the desk itself. One whose section is gone is drawn there, so it counts as well. */
export function looseWidgets<T extends Standing>(widgets: readonly T[]): T[] {
  const sections = new Set(widgets.filter((widget) => widget.kind === 'section').map((widget) => widget.id))
  return widgets.filter(
    (widget) => !widget.archived && !widget.pinned && widget.kind !== 'minimap' && !sections.has(widget.parentSectionId ?? ''),
  )
}

/** What a widget that is put down must not cover. */
export const looseObstacles = <T extends Standing>(widgets: readonly T[], exceptId?: string): (Rect & { id: string; kind: string })[] =>
  looseWidgets(widgets)
    .filter((widget) => widget.id !== exceptId)
    .map((widget) => ({ id: widget.id, kind: widget.kind, ...drawnRect(widget, widgets) }))
