// SVG text as pixels.
import { rasteriseSvg, surfacePng } from '../paint/surface.ts'
import { withFonts } from '../paint/svgFonts.ts'

/** Loaded as a data address: from any other, a picture with embedded markup may be drawn but not read back. */
export const rasteriseSvgText = async (svg: string, width: number, height: number): Promise<string> =>
  surfacePng(await rasteriseSvg(await withFonts(svg), width, height))
