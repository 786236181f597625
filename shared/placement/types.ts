import type { WidgetSize } from '../widgetSizes.ts'

export interface Spot {
  x: number
  y: number
}
export interface Rect extends Spot, WidgetSize {}
/** Something already on the desk; the kind matters where a zone starts beside the main widgets. */
export interface Obstacle extends Rect {
  id?: string
  kind?: string
}
/** The part of the canvas in which to place, in canvas units. */
export interface View extends WidgetSize {
  left: number
  top: number
}
