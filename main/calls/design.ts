import type { design } from '../../bridge/families/design.ts'
import { fetchImageDataUrl, generateImage, generateImageToFile, removeBackground, searchStockPhotos } from '../ai/features/pictures.ts'
import { exportDesign } from '../export/design/export.ts'
import type { Handlers } from './handlers.ts'

type Built = 'export' | 'generateImage' | 'generateToFile' | 'searchPhotos' | 'fetchImage' | 'removeBackground'
export const handlers: Pick<Handlers<typeof design>, Built> = {
  export: exportDesign,
  generateImage: (request) => generateImage(request),
  generateToFile: generateImageToFile,
  searchPhotos: searchStockPhotos,
  fetchImage: (picture) => fetchImageDataUrl(picture),
  removeBackground,
}
