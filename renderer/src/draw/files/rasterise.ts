// SVG text as pixels.
import type { DrawnPart } from '../../../../shared/draw/import/importSvg.ts'
import { paintedPart } from '../../../../shared/draw/paint/pixels.ts'
import { createSurface, rasteriseSvg, surfaceContext, surfacePng } from '../paint/surface.ts'
import { withFonts } from '../paint/svgFonts.ts'

/** Loaded as a data address: from any other, a picture with embedded markup may be drawn but not read back. */
export const rasteriseSvgText = async (svg: string, width: number, height: number): Promise<string> =>
  surfacePng(await rasteriseSvg(await withFonts(svg), width, height))

/** Without the transparent rest: a label that may fill its whole drawing would lie over everything else. */
export async function rasterisePart(svg: string, width: number, height: number): Promise<DrawnPart> {
  const surface = await rasteriseSvg(await withFonts(svg), width, height)
  const part = paintedPart(surfaceContext(surface).getImageData(0, 0, surface.width, surface.height))
  if (!part) return { src: '', part: { x: 0, y: 0, w: 0, h: 0 } }
  const cut = createSurface(part.w, part.h)
  surfaceContext(cut).drawImage(surface, -part.x, -part.y)
  const { height: high, width: wide } = surface
  return { src: await surfacePng(cut), part: { x: part.x / wide, y: part.y / high, w: part.w / wide, h: part.h / high } }
}
