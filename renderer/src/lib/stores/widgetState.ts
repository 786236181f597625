// What the store of widgets holds and offers.
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WidgetDraft, WidgetPatch } from '../../../../shared/records/widget.ts'

export interface DragOverride extends Spot {
  widgetId: string
}
export interface GroupDrag {
  leaderId: string
  dx: number
  dy: number
}
export interface WidgetChangeOfMany {
  id: string
  patch: WidgetPatch
}

export interface WidgetState {
  /** The desk whose widgets these are. */
  deskId: string | null
  widgets: Widget[]
  loadingFor: string | null
  /** Why the desk could not be read. */
  loadError: string | null
  layoutHydratedFor: string | null
  loadToken: number
  customLayout: boolean
  focusedWidgetId: string | null
  activeWidgetId: string | null
  hoveredSectionId: string | null
  dragOverride: DragOverride | null
  layoutVersion: number
  centerToken: number
  /** These three change with every step of a gesture: draw with them through `subscribe`, not in a component. */
  zoom: number
  panX: number
  panY: number
  dockInset: number
  selectedIds: string[]
  groupDrag: GroupDrag | null
  groupStart: Record<string, Spot> | null

  setDragOverride(value: DragOverride | null): void
  /** The widget in full view. */
  setFocused(id: string | null): void
  setActive(id: string | null): void
  setHoveredSection(id: string | null): void
  setSelection(ids: readonly string[]): void
  toggleSelection(id: string): void
  clearSelection(): void
  setPan(x: number, y: number): void
  panBy(dx: number, dy: number): void
  setZoom(zoom: number): void
  zoomTowardPoint(zoom: number, x: number, y: number): void
  setDockInset(pixels: number): void
  resetView(): void
  requestCenter(): void
  bumpLayoutVersion(): void
  focusOn(id: string): void
  zoomToWidget(id: string): void
  focusNext(): void
  focusPrev(): void
  beginGroupDrag(leaderId: string): void
  setGroupDelta(dx: number, dy: number): void
  endGroupDrag(): Promise<void>

  /** `fromOthers`: something came from elsewhere, and must not take away what is being written here. */
  loadForTask(deskId: string, options?: { refresh?: boolean; fromOthers?: boolean }): Promise<void>
  clear(): void
  setDeskCustomLayout(on: boolean): Promise<void>

  create(draft: Omit<WidgetDraft, 'taskId'> & { taskId?: string | null }): Promise<Widget>
  createOptional(draft: WidgetDraft): Promise<Widget | null>
  /** `began`: the content from which the new one was written; that of the record unless given. */
  update(id: string, patch: WidgetPatch, options?: { record?: boolean; began?: string }): Promise<void>
  /** Several changes that one gesture made: one step to undo, also when some of them could not be saved. */
  updateMany(changes: readonly WidgetChangeOfMany[], label?: string): Promise<void>
  remove(id: string, options?: { scope?: 'desk' | 'delete' }): Promise<void>
  archive(id: string): Promise<void>
  restore(id: string): Promise<void>
  parkAll(keepActive?: boolean): Promise<number>
  bringToFront(id: string): Promise<void>
  pinToZone(id: string, zone: string): Promise<void>
  unpinWidget(id: string): Promise<void>
  togglePin(id: string): Promise<void>
}

export type SetWidgets = (part: Partial<WidgetState> | ((state: WidgetState) => Partial<WidgetState>)) => void
export type GetWidgets = () => WidgetState
