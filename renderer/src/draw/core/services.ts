// What a drawing reaches outside itself: the view it is seen through, the widths of texts, the surfaces that are painted on, and the
// host that stores it.
import type { DrawBox, DrawDocV2, DrawPoint, DrawText } from '../../../../shared/draw/doc/types.ts'
import type { BrushSettings } from '../../../../shared/draw/paint/brushes.ts'
import type { StrokeSample } from '../../../../shared/draw/paint/dabs.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { LiveUndo } from './history.ts'

export interface FitOptions {
  /** Free on each side, in screen pixels. */
  pad?: number
  maxZoom?: number
}
export interface ViewportService {
  getScroll(): { left: number; top: number }
  setScroll(left: number, top: number): void
  /** Shows the whole box in the middle, beside pinned panels. */
  fitBox(box: DrawBox, options?: FitOptions): void
  /** The active artboard. */
  fit(): void
  /** What lies in the middle stays there. */
  zoomTo(zoom: number): void
  panBy(dx: number, dy: number): void
  visibleRect(): DrawBox | undefined
}

export interface TextService {
  /** The same text, its lines broken anew. */
  measure(text: DrawText): DrawText
}

/** Painted layers. False, nothing or an empty text for a layer whose pixels are not on the screen yet. */
export interface RasterService {
  hasSurface(layerId: string): boolean
  floodFill(layerId: string, point: DrawPoint, colour: string, tolerance?: number): boolean
  beginStroke(sample: StrokeSample, brush: BrushSettings, layerId?: string): void
  strokeTo(from: StrokeSample, to: StrokeSample, brush: BrushSettings): void
  /** Shows what a stroke that rubs out takes away between two places. */
  showErased(layerId: string, from: DrawPoint, to: DrawPoint, look: { opacity: number; size: number }): void
  endStroke(layerId: string, look: { opacity: number; blend: string }, erase: boolean): boolean
  /** Gives up a stroke that is being painted. */
  dropStroke(): void
  sample(layerId: string, point: DrawPoint): string | undefined
  snapshot(layerId: string): Promise<string>
  /** The drawing may show other pixels now. */
  invalidate(): void
}

export type DrawExportFormat = 'png' | 'svg' | 'pdf'
export interface DrawExportOptions {
  scope?: 'artboard' | 'each' | 'canvas' | 'pages'
  artboardId?: string
}
export interface DrawHost {
  emit(doc: DrawDocV2): void
  liveUndo(): LiveUndo | null
  saveRequest(): (() => unknown) | undefined
  /** What kind of host this is, when it says so: `{ kind: 'snippet' }`. */
  session(): Readonly<Record<string, unknown>> | undefined
  title(): string
  docOps(): DocumentActions | undefined
  exportAs(format: DrawExportFormat, options?: DrawExportOptions): Promise<void>
}

export interface DrawServices {
  raster: RasterService
  text: TextService
  viewport: ViewportService
  host: DrawHost
  /** The screen's own. */
  ui: DrawScreen
}
export interface DrawScreen {
  /** Gives the keys back to the canvas. */
  focus(): void
}
