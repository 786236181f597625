// Pictures, copy and layouts for designs.
import { call, object, type Page } from '../family.ts'

export const design = {
  generateImage: call([object]),
  generateToFile: call([object], { channel: 'image:generateToFile' }),
  generateContent: call([object]),
  generateVariations: call([object]),
  planLayout: call([object]),
  export: call([object], { large: true }),
  searchPhotos: call([object]),
  fetchImage: call([object]),
  removeBackground: call([object], { large: true }),
}

declare module '../api.ts' {
  interface Api {
    readonly design: Page<typeof design>
  }
}
