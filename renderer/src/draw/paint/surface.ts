// Surfaces to paint on, and the work on their pixels.
import type { DrawBox } from '../../../../shared/draw/doc/types.ts'
import { clampNumber } from '../../../../shared/draw/doc/values.ts'
import type { BrushSettings } from '../../../../shared/draw/paint/brushes.ts'
import { type BrushDab, brushDabs, dotDabs, type StrokeSample } from '../../../../shared/draw/paint/dabs.ts'
import { FILL_TOLERANCE, fillBelowEdges, floodFillPixels, parseHexColour } from '../../../../shared/draw/paint/pixels.ts'

export type Surface = HTMLCanvasElement

export function createSurface(w: number, h: number): Surface {
  const surface = document.createElement('canvas')
  surface.width = Math.max(1, Math.round(w))
  surface.height = Math.max(1, Math.round(h))
  return surface
}
export function surfaceContext(surface: Surface): CanvasRenderingContext2D {
  const context = surface.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('This device could not provide a 2D drawing surface.')
  return context
}
export const clearSurface = (surface: Surface): void => surfaceContext(surface).clearRect(0, 0, surface.width, surface.height)

/** Rejects when the picture cannot be read: a blank surface would be saved over what was painted. */
export async function decodePicture(dataUrl: string): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.src = dataUrl
  await picture.decode()
  return picture
}
/** Cleared and filled in one step, so that undo never flashes blank. */
export async function loadImageIntoSurface(surface: Surface, dataUrl: string | undefined): Promise<void> {
  const picture = dataUrl ? await decodePicture(dataUrl) : undefined
  const context = surfaceContext(surface)
  context.clearRect(0, 0, surface.width, surface.height)
  if (picture) context.drawImage(picture, 0, 0, surface.width, surface.height)
}

/** Encoded beside the page's own work. */
export async function surfacePng(surface: Surface): Promise<string> {
  const blob = await new Promise<Blob | null>((done) => surface.toBlob(done, 'image/png'))
  if (!blob) return ''
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(blob)
  })
}

interface Size {
  w: number
  h: number
}
export async function reframeImage(dataUrl: string, from: Size, to: Size, { dx, dy }: { dx: number; dy: number }): Promise<string> {
  if (!dataUrl) return ''
  const picture = await decodePicture(dataUrl).catch(() => null)
  if (!picture) return dataUrl
  const surface = createSurface(to.w, to.h)
  surfaceContext(surface).drawImage(picture, dx, dy, from.w, from.h)
  return surfacePng(surface)
}

const operationOf = (blend: string | undefined): GlobalCompositeOperation =>
  !blend || blend === 'normal' ? 'source-over' : (blend as GlobalCompositeOperation)

export function compositeStroke(layer: Surface, scratch: Surface, look: { opacity: number; blend?: string }, erase = false): void {
  const context = surfaceContext(layer)
  context.save()
  context.globalAlpha = clampNumber(look.opacity, 0, 1)
  context.globalCompositeOperation = erase ? 'destination-out' : operationOf(look.blend)
  context.drawImage(scratch, 0, 0)
  context.restore()
}
export function replaceSurface(target: Surface, source: Surface): void {
  clearSurface(target)
  surfaceContext(target).drawImage(source, 0, 0)
}
export function copySurface(source: Surface): Surface {
  const copy = createSurface(source.width, source.height)
  surfaceContext(copy).drawImage(source, 0, 0)
  return copy
}
/** Within the box: the layer as it was, without what lies under the stroke. */
export function drawErased(layer: Surface, before: Surface, stroke: Surface, { h, w, x, y }: DrawBox, opacity: number): void {
  const context = surfaceContext(layer)
  context.save()
  context.beginPath()
  context.rect(Math.floor(x), Math.floor(y), Math.ceil(w) + 1, Math.ceil(h) + 1)
  context.clip()
  context.clearRect(0, 0, layer.width, layer.height)
  context.drawImage(before, 0, 0)
  context.globalAlpha = clampNumber(opacity, 0, 1)
  context.globalCompositeOperation = 'destination-out'
  context.drawImage(stroke, 0, 0)
  context.restore()
}

export function pickSurfaceColour(surface: Surface, x: number, y: number): string | undefined {
  const column = Math.floor(x)
  const row = Math.floor(y)
  if (column < 0 || row < 0 || column >= surface.width || row >= surface.height) return undefined
  const [r = 0, g = 0, b = 0, a] = surfaceContext(surface).getImageData(column, row, 1, 1).data
  return a ? `#${[r, g, b].map((value) => value.toString(16).padStart(2, '0')).join('')}` : undefined
}
export function bucketFill(surface: Surface, x: number, y: number, colour: string, tolerance = FILL_TOLERANCE): boolean {
  const fill = parseHexColour(colour)
  if (!fill) return false
  const context = surfaceContext(surface)
  const pixels = context.getImageData(0, 0, surface.width, surface.height)
  const before = pixels.data.slice()
  const ink = [fill.r, fill.g, fill.b, 255] as const
  const hasChanged = floodFillPixels(pixels, Math.floor(x), Math.floor(y), ink, tolerance)
  if (!hasChanged) return false
  fillBelowEdges(pixels, before, ink)
  context.putImageData(pixels, 0, 0)
  return hasChanged
}

export async function rasteriseSvg(svg: string, w: number, h: number): Promise<Surface> {
  const surface = createSurface(w, h)
  const picture = await decodePicture(`data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`)
  surfaceContext(surface).drawImage(picture, 0, 0, surface.width, surface.height)
  return surface
}

export function drawDab(context: CanvasRenderingContext2D, dab: BrushDab, colour: string, hardness: number): void {
  const { alpha, angle, rx, ry, x, y } = dab
  if (rx <= 0 || ry <= 0) return
  context.save()
  context.globalAlpha = alpha
  context.translate(x, y)
  context.rotate((angle * Math.PI) / 180)
  if (hardness >= 0.999) context.fillStyle = colour
  else {
    const { r, g, b } = parseHexColour(colour) ?? { r: 0, g: 0, b: 0 }
    const fade = context.createRadialGradient(0, 0, Math.max(0, rx * hardness), 0, 0, rx)
    fade.addColorStop(0, colour)
    // The same colour without any strength: towards black the edge would look dirty.
    fade.addColorStop(1, `rgba(${r},${g},${b},0)`)
    context.fillStyle = fade
  }
  context.beginPath()
  context.ellipse(0, 0, rx, ry, 0, 0, 2 * Math.PI)
  context.fill()
  context.restore()
}
const stamp = (surface: Surface, dabs: readonly BrushDab[], { color, hardness }: BrushSettings): void => {
  const context = surfaceContext(surface)
  for (const dab of dabs) drawDab(context, dab, color, hardness)
}
export const stampStroke = (surface: Surface, from: StrokeSample, to: StrokeSample, brush: BrushSettings): void =>
  stamp(surface, brushDabs(from, to, brush), brush)
export const stampDot = (surface: Surface, sample: StrokeSample, brush: BrushSettings): void =>
  stamp(surface, dotDabs(sample, brush), brush)
