// Opens the menus of the desk. Frames, sections, the canvas and widget bodies call these with the point that was pressed.
import type { Widget } from '../../../../shared/records/widget.ts'
import type { FrameMenuHooks, MenuDetail, PressedPoint } from './types.ts'

export function openWidgetMenu(_widget: Widget, _at: PressedPoint, _frame: FrameMenuHooks = {}, _detail: MenuDetail = {}): void {}

/** For several selected widgets. */
export function openSelectionMenu(_widgets: readonly Widget[], _at: PressedPoint): void {}

/** On the empty desk; `x` and `y` are the same point on the desk. */
export function openCanvasMenu(_at: PressedPoint & { x: number; y: number }): void {}

export type DeskCommand = 'copy' | 'paste' | 'duplicate' | 'remove'
/** The menu's commands by their keys: for the selection, else for the active widget. */
export async function runDeskCommand(_command: DeskCommand): Promise<void> {}
