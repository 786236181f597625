import type { design } from '../../bridge/families/design.ts'
import { generateDesignContent, generateDesignVariations, planDesignLayout } from '../ai/features/designs.ts'
import { fetchImageDataUrl, generateImage, generateImageToFile, removeBackground, searchStockPhotos } from '../ai/features/pictures.ts'
import { exportDesign } from '../export/design/export.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof design> = {
  generateContent: generateDesignContent,
  generateVariations: generateDesignVariations,
  planLayout: planDesignLayout,
  export: exportDesign,
  generateImage: (request) => generateImage(request),
  generateToFile: generateImageToFile,
  searchPhotos: searchStockPhotos,
  fetchImage: (picture) => fetchImageDataUrl(picture),
  removeBackground,
}
