// Pictures that ride on the user's last message.
import type { AiTurn, ImageBlock, RequestBlock } from '../../../shared/ai/messages.ts'
import type { ChatImage } from '../../../shared/assistant/types.ts'

export const CHAT_IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'] as const
export const MAX_CHAT_IMAGES = 5
export const MAX_CHAT_IMAGE_BYTES = 5 * 2 ** 20

/** The message is a whole sentence for the user. */
export class ChatImageError extends Error {
  override readonly name = 'ChatImageError'
}

const decodedBytes = (data: string) => Math.floor((data.length * 3) / 4) - (/={1,2}$/.exec(data)?.[0].length ?? 0)

export function imageBlocks(images: readonly ChatImage[] = []): ImageBlock[] {
  if (images.length > MAX_CHAT_IMAGES) {
    throw new ChatImageError(`At most ${MAX_CHAT_IMAGES} pictures can go with one message; this one has ${images.length}.`)
  }
  return images.map(({ name, mediaType, data }, at) => {
    const picture = name ? `“${name}”` : `Picture ${at + 1}`
    const type = CHAT_IMAGE_TYPES.find((known) => known === mediaType)
    if (typeof data !== 'string' || !type) {
      throw new ChatImageError(`${picture} is not a picture the assistant can read (PNG, JPEG, GIF or WebP).`)
    }
    if (!/^[A-Za-z0-9+/]+={0,2}$/.test(data)) throw new ChatImageError(`${picture} could not be read.`)
    if (decodedBytes(data) > MAX_CHAT_IMAGE_BYTES) throw new ChatImageError(`${picture} is larger than 5 MB.`)
    return { type: 'image', source: { type: 'base64', media_type: type, data } }
  })
}

const blocksOf = ({ content }: AiTurn): RequestBlock[] =>
  typeof content !== 'string' ? content : content ? [{ type: 'text', text: content }] : []

/** In front of what the message says. */
export const withImages = (message: AiTurn, images: readonly ImageBlock[]): AiTurn =>
  images.length ? { ...message, content: [...images, ...blocksOf(message)] } : message

export function withImagesOnLastUser(messages: AiTurn[], images: readonly ImageBlock[]): AiTurn[] {
  const last = messages.findLastIndex(({ role }) => role === 'user')
  const message = messages[last]
  return message ? messages.with(last, withImages(message, images)) : messages
}
