// The painted layers of an open drawing: one surface each, which the stage shows and the brushes paint on.
import { assetSrc } from '../../../../shared/draw/doc/assets.ts'
import type { DrawBox, DrawDocV2, DrawPoint, RasterLayer } from '../../../../shared/draw/doc/types.ts'
import { boxBetween, grownBox } from '../../../../shared/draw/geometry/boxes.ts'
import { rasterFrame, rasterLayerFrame } from '../../../../shared/draw/ops/artboards.ts'
import type { BrushSettings } from '../../../../shared/draw/paint/brushes.ts'
import type { StrokeSample } from '../../../../shared/draw/paint/dabs.ts'
import type { RasterService } from '../core/services.ts'
import {
  bucketFill,
  clearSurface,
  compositeStroke,
  copySurface,
  createSurface,
  drawErased,
  loadImageIntoSurface,
  pickSurfaceColour,
  replaceSurface,
  type Surface,
  stampDot,
  stampStroke,
  surfacePng,
} from './surface.ts'

interface PaintLayer {
  surface: Surface
  frame: DrawBox
  /** The picture that the surface holds; nothing while it is still on its way. */
  shown: string | undefined
  wanted: string
}

export class PaintLayers implements RasterService {
  readonly #layers = new Map<string, PaintLayer>()
  readonly #doc: () => DrawDocV2
  /** The stroke that is being painted. */
  #scratch: Surface | null = null
  /** The layer that is being rubbed out, as it was with the press. */
  #kept: { layerId: string; surface: Surface } | null = null
  #origin: DrawPoint = { x: 0, y: 0 }

  constructor(doc: () => DrawDocV2) {
    this.#doc = doc
  }

  /** The surface of a layer; whatever its picture is, it comes to be on it. */
  show(layer: RasterLayer, doc: DrawDocV2): { surface: Surface; frame: DrawBox } {
    const frame = rasterLayerFrame(doc, layer)
    const src = assetSrc(doc.assets, layer.assetId) ?? ''
    let own = this.#layers.get(layer.id)
    const fits = own && own.surface.width === Math.round(frame.w) && own.surface.height === Math.round(frame.h)
    if (!own || !fits) {
      // A new surface is blank already.
      own = { surface: createSurface(frame.w, frame.h), frame, shown: src ? undefined : '', wanted: '' }
      this.#layers.set(layer.id, own)
    }
    own.frame = frame
    if (own.shown !== src) void this.#load(own, src)
    return own
  }
  async #load(own: PaintLayer, src: string): Promise<void> {
    own.wanted = src
    own.shown = undefined
    try {
      await loadImageIntoSurface(own.surface, src)
      if (own.wanted === src) own.shown = src
    } catch (error) {
      // Not to be painted on: a stroke would be saved in the place of what cannot be seen.
      console.error('[draw] a painted layer could not be read', error)
    }
  }
  /** Layers that are no more. */
  keepOnly(ids: ReadonlySet<string>): void {
    for (const id of [...this.#layers.keys()]) if (!ids.has(id)) this.#layers.delete(id)
  }
  get scratch(): Surface | null {
    return this.#scratch
  }

  #ready(layerId: string): PaintLayer | undefined {
    const own = this.#layers.get(layerId)
    return own?.shown === undefined ? undefined : own
  }
  hasSurface(layerId: string): boolean {
    const doc = this.#doc()
    const layer = doc.layers.find(({ id }) => id === layerId)
    // One that was made a moment ago is not on the stage yet.
    if (layer?.kind === 'raster' && !this.#layers.has(layerId)) this.show(layer, doc)
    return this.#ready(layerId) !== undefined
  }
  floodFill(layerId: string, { x, y }: DrawPoint, colour: string, tolerance?: number): boolean {
    const own = this.#ready(layerId)
    return own ? bucketFill(own.surface, x - own.frame.x, y - own.frame.y, colour, tolerance) : false
  }

  #inside = (sample: StrokeSample): StrokeSample => ({ ...sample, x: sample.x - this.#origin.x, y: sample.y - this.#origin.y })
  beginStroke(sample: StrokeSample, brush: BrushSettings, layerId?: string): void {
    const frame = (layerId && this.#layers.get(layerId)?.frame) || rasterFrame(this.#doc())
    const isFitting = this.#scratch?.width === Math.round(frame.w) && this.#scratch.height === Math.round(frame.h)
    if (!this.#scratch || !isFitting) this.#scratch = createSurface(frame.w, frame.h)
    this.#origin = { x: frame.x, y: frame.y }
    clearSurface(this.#scratch)
    stampDot(this.#scratch, this.#inside(sample), brush)
  }
  strokeTo(from: StrokeSample, to: StrokeSample, brush: BrushSettings): void {
    if (this.#scratch) stampStroke(this.#scratch, this.#inside(from), this.#inside(to), brush)
  }
  /** Rubbing out is seen while it happens: the stretch between two places is drawn anew from the layer as it was. */
  showErased(layerId: string, from: DrawPoint, to: DrawPoint, { opacity, size }: { opacity: number; size: number }): void {
    const own = this.#ready(layerId)
    if (!this.#scratch || !own) return
    if (this.#kept?.layerId !== layerId) this.#kept = { layerId, surface: copySurface(own.surface) }
    const { x, y } = this.#origin
    const { h, w, ...corner } = grownBox(boxBetween(from, to), size + 2)
    drawErased(own.surface, this.#kept.surface, this.#scratch, { x: corner.x - x, y: corner.y - y, w, h }, opacity)
  }
  #putBackErased(): void {
    const own = this.#kept && this.#layers.get(this.#kept.layerId)
    if (own && this.#kept) replaceSurface(own.surface, this.#kept.surface)
    this.#kept = null
  }
  endStroke(layerId: string, look: { opacity: number; blend: string }, erase: boolean): boolean {
    this.#putBackErased()
    const own = this.#ready(layerId)
    if (!this.#scratch || !own) return false
    compositeStroke(own.surface, this.#scratch, look, erase)
    clearSurface(this.#scratch)
    return true
  }
  dropStroke(): void {
    this.#putBackErased()
    if (this.#scratch) clearSurface(this.#scratch)
  }

  sample(layerId: string, { x, y }: DrawPoint): string | undefined {
    const own = this.#ready(layerId)
    return own && pickSurfaceColour(own.surface, x - own.frame.x, y - own.frame.y)
  }
  async snapshot(layerId: string): Promise<string> {
    const own = this.#ready(layerId)
    if (!own) return ''
    const dataUrl = await surfacePng(own.surface)
    // The layer is about to be given this very picture.
    own.shown = dataUrl
    own.wanted = dataUrl
    return dataUrl
  }
  invalidate(): void {
    const doc = this.#doc()
    for (const layer of doc.layers) {
      const own = layer.kind === 'raster' ? this.#layers.get(layer.id) : undefined
      if (!own || layer.kind !== 'raster') continue
      void this.#load(own, assetSrc(doc.assets, layer.assetId) ?? '')
    }
  }
}
