// Pictures of other editors may hold the markup of a page, which only browsers draw: in a drawing, which other programs are to read as
// well, they become pixels.
import type { DrawAsset } from '../../../../shared/draw/doc/types.ts'
import { drawAsPixels, holdsMarkup } from '../../lib/pastePayload/drawMarkup.ts'

type Assets = Readonly<Record<string, DrawAsset>>

export async function plainPictures(assets: Assets): Promise<Assets> {
  if (!Object.values(assets).some(({ dataUrl }) => holdsMarkup(dataUrl))) return assets
  const made = Object.entries(assets).map(async ([id, asset]): Promise<[string, DrawAsset]> => {
    const dataUrl = holdsMarkup(asset.dataUrl) ? await drawAsPixels(asset.dataUrl) : null
    // Under the old name: it is filed anew by what it holds.
    return [id, dataUrl ? { mime: 'image/png', dataUrl } : asset]
  })
  return Object.fromEntries(await Promise.all(made))
}
