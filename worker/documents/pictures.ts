// Pictures in a form that office programs show.
import { readFile } from 'node:fs/promises'
import sharp from 'sharp'

export interface OfficePicture {
  type: 'png' | 'jpg' | 'gif'
  data: Buffer
  width: number
  height: number
}

const AS_THEY_ARE = { png: 'png', jpeg: 'jpg', gif: 'gif' } as const

/** Where stored ones lie, by their id, or what they hold. */
export type StoredPictures = Readonly<Record<string, string | Uint8Array>>

/** Nothing for an address that is neither stored here nor holds the picture itself. */
export async function readPicture(address: string, files: StoredPictures): Promise<OfficePicture | null> {
  const stored = files[/^zv-file:\/\/([\w-]+)/i.exec(address)?.[1] ?? '']
  const [, encoding, text] = /^data:image\/[^,;]+((?:;[^,;]+)*),(.*)$/is.exec(address) ?? []
  const held =
    text === undefined ? null : /;base64/i.test(encoding ?? '') ? Buffer.from(text, 'base64') : Buffer.from(decodeURIComponent(text))
  const bytes = typeof stored === 'string' ? await readFile(stored) : stored ? Buffer.from(stored) : held
  if (!bytes) return null
  const { format, width, height, autoOrient } = await sharp(bytes).metadata()
  const type = Object.entries(AS_THEY_ARE).find(([name]) => name === format)?.[1]
  if (type && width === autoOrient.width) return { type, data: bytes, width, height }
  const { data, info } = await sharp(bytes).autoOrient().png().toBuffer({ resolveWithObject: true })
  return { type: 'png', data, width: info.width, height: info.height }
}
