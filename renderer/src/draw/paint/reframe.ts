// Painted layers that follow the size of their artboard: their pixels keep their size and their place, and are never stretched.
import { assetSrc, isDrawImageSrc, putAsset } from '../../../../shared/draw/doc/assets.ts'
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import type { RasterReframe, RasterReplacements } from '../../../../shared/draw/ops/artboards.ts'
import type { DrawEditor } from '../core/editor.ts'
import { reframeImage } from './surface.ts'

/** For each layer its new picture, or nothing for one without any. A layer that could not be read is left out, and keeps its area. */
export async function reframeRasterLayers(
  { doc }: Pick<DrawEditor, 'doc'>,
  reframes: readonly RasterReframe[],
  from: DrawDocV2 = doc(),
): Promise<{ ids: RasterReplacements; assets: DrawDocV2['assets'] }> {
  let { assets } = from
  const ids: Record<string, string | undefined> = {}
  for (const { dx, dy, from: old, layerId, to } of reframes) {
    const layer = from.layers.find(({ id }) => id === layerId)
    if (layer?.kind !== 'raster') continue
    const src = assetSrc(from.assets, layer.assetId)
    if (!src) {
      ids[layerId] = undefined
      continue
    }
    const made = await reframeImage(src, old, to, { dx, dy })
    if (made === src || !isDrawImageSrc(made)) continue
    const put = putAsset(assets, made, { w: to.w, h: to.h })
    assets = put.assets
    ids[layerId] = put.id
  }
  return { ids, assets }
}
