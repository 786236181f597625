// Measuring and converting pictures. Damaged or foreign data gives null, never an exception.
import type { Pictures } from './contract.ts'

/** A small file can unpack to a picture as large as the memory. Beyond this it is kept as it came. */
const limits = { limitInputPixels: 120_000_000 }

export const pictures: Pictures = {
  async measure(bytes) {
    try {
      const { default: sharp } = await import('sharp')
      const { width, height, autoOrient } = await sharp(bytes).metadata()
      return { width: autoOrient?.width ?? width, height: autoOrient?.height ?? height }
    } catch {
      return null
    }
  },
  async convert(bytes, { size, format, quality }) {
    try {
      const { default: sharp } = await import('sharp')
      let picture = sharp(bytes, limits).rotate()
      if (size) picture = picture.resize(Math.max(1, Math.round(size.width)), Math.max(1, Math.round(size.height)), { fit: 'fill' })
      // Transparency would turn black in a format without it.
      if (format === 'jpeg')
        return await picture
          .flatten({ background: '#ffffff' })
          .jpeg({ quality: quality ?? 80 })
          .toBuffer()
      return await picture.png().toBuffer()
    } catch {
      return null
    }
  },
}
