// Pictures made, found and cut out by outside services, each with the user's own key.
import type { PhotoAnswer, PictureAnswer, PictureFileAnswer, PictureRequest, StockPhoto } from '../../../bridge/families/design.ts'
import { openAIAddress, REMOVE_BACKGROUND_ADDRESS } from '../../../shared/ai/addresses.ts'
import { isObject } from '../../../shared/records/common.ts'
import { ingestFromBuffer } from '../../db/files.ts'
import { resolveOpenAIKey, resolvePexelsKey, resolveRemoveBgKey } from '../../db/settings.ts'
import type { OutsideOptions } from '../../files/outside.ts'
import { decodeImageDataUrl, fetchPicture, whyNoPicture } from '../../files/webPictures.ts'
import { stopOfCall } from '../../platform/contract.ts'
import { askCloudForNonLocalFeature, withCloudGrant } from '../runtime/index.ts'
import { hideKey } from '../runtime/refusals.ts'
import { messageOf, refused } from './askModel.ts'

type Reach = Pick<OutsideOptions, 'mayReach'>
const needsKey = (error: string) => ({ ...refused(error), needsKey: true as const })

/** Sends after the user agreed, where AI otherwise stays on this device; null when they did not. */
async function send(service: string, address: string, request: RequestInit): Promise<Response | null> {
  const consent = await askCloudForNonLocalFeature('media', service, true)
  if (consent === 'declined') return null
  const run = () => fetch(address, { ...request, signal: stopOfCall() ?? null })
  return consent === 'allowed' ? withCloudGrant({ reason: 'consent', feature: 'media' }, run) : run()
}

function sizeFor({ width = 1024, height = 1024 }: PictureRequest): string {
  const ratio = width / height
  if (ratio > 1.2) return '1536x1024'
  return ratio < 0.83 ? '1024x1536' : '1024x1024'
}

export async function generateImage(request: PictureRequest, reach: Reach = {}): Promise<PictureAnswer> {
  const prompt = request.prompt.trim()
  if (!prompt) return refused('Describe the image you want before generating.')
  const key = await resolveOpenAIKey()
  if (!key) return needsKey('Add your OpenAI API key in Settings → AI · API keys to generate images.')
  try {
    const answer = await send('OpenAI image generation', `${openAIAddress(process.env)}/images/generations`, {
      method: 'POST',
      headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
      body: JSON.stringify({ model: 'gpt-image-1', prompt, size: sizeFor(request), n: 1 }),
    })
    if (!answer) {
      return refused('Image generation has no on-device model, and AI is set to run on this device, so nothing was sent to OpenAI.')
    }
    if (answer.status === 401) return needsKey('Your OpenAI key was rejected. Check it in Settings → AI · API keys.')
    if (!answer.ok) {
      const said = hideKey(await answer.text(), key)
        .replace(/\s+/g, ' ')
        .trim()
      return refused(`Image generation failed (${answer.status}): ${said.length > 200 ? `${said.slice(0, 200)}…` : said}`)
    }
    const json: unknown = await answer.json()
    const first: unknown = isObject(json) && Array.isArray(json.data) ? json.data[0] : null
    if (isObject(first) && typeof first.b64_json === 'string') return { ok: true, dataUrl: `data:image/png;base64,${first.b64_json}` }
    if (isObject(first) && typeof first.url === 'string') return await fetchImageDataUrl({ url: first.url }, reach)
    return refused('The image service returned no image.')
  } catch (error) {
    return refused(`Could not reach the image service: ${messageOf(error)}`)
  }
}

export async function generateImageToFile(request: PictureRequest): Promise<PictureFileAnswer> {
  const made = await generateImage(request)
  if (!made.ok) return made
  try {
    const { mimeType, bytes } = decodeImageDataUrl(made.dataUrl)
    const ext = { 'image/jpeg': '.jpg', 'image/webp': '.webp' }[mimeType] ?? '.png'
    const name = request.prompt
      .toLowerCase()
      .replace(/[^a-z\d]+/g, '-')
      .replace(/^-+|-+$/g, '')
      .slice(0, 48)
    const file = await ingestFromBuffer({ buffer: bytes, mimeType, originalName: (name || 'generated-image') + ext })
    return { ok: true, fileId: file.id, originalName: file.originalName }
  } catch (error) {
    return refused(`Could not save the generated image: ${messageOf(error)}`)
  }
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
function readPhoto(photo: unknown): StockPhoto[] {
  if (!isObject(photo)) return []
  const src = isObject(photo.src) ? photo.src : {}
  const first = (...names: string[]) => names.map((name) => text(src[name])).find(Boolean) ?? ''
  const { id, alt, photographer } = photo
  return [
    {
      id: String(id ?? ''),
      thumb: first('medium', 'small', 'tiny'),
      full: first('large2x', 'large', 'original', 'medium'),
      alt: text(alt),
      photographer: text(photographer),
    },
  ]
}

export async function searchStockPhotos({ query, perPage = 24 }: { query: string; perPage?: number }): Promise<PhotoAnswer> {
  if (!query.trim()) return refused('Type something to search for.')
  const key = await resolvePexelsKey()
  if (!key) return needsKey('Add a free Pexels API key in Settings → AI · API keys to search stock photos.')
  const parameters = new URLSearchParams({ query: query.trim(), per_page: String(Math.min(80, perPage)) })
  try {
    const answer = await fetch(`https://api.pexels.com/v1/search?${parameters}`, { headers: { authorization: key } })
    if (answer.status === 401) return needsKey('Your Pexels key was rejected. Check it in Settings → AI · API keys.')
    if (!answer.ok) return refused(`Stock search failed (${answer.status}).`)
    const json: unknown = await answer.json()
    return { ok: true, photos: isObject(json) && Array.isArray(json.photos) ? json.photos.flatMap(readPhoto) : [] }
  } catch (error) {
    return refused(`Could not reach the stock service: ${messageOf(error)}`)
  }
}

/** The page shows no pictures of other sites, so they reach it as data. */
export async function fetchImageDataUrl({ url }: { url: string }, reach: Reach = {}): Promise<PictureAnswer> {
  if (typeof url !== 'string' || !/^https?:/i.test(url) || !URL.canParse(url)) {
    return refused('That is not the web address (http or https) of a picture.')
  }
  const signal = AbortSignal.timeout(20_000)
  try {
    const { bytes, mimeType } = await fetchPicture(url, { ...reach, signal })
    return { ok: true, dataUrl: `data:${mimeType};base64,${Buffer.from(bytes).toString('base64')}` }
  } catch (error) {
    return refused(whyNoPicture(url, error, signal))
  }
}

export async function removeBackground({ dataUrl }: { dataUrl: string }): Promise<PictureAnswer> {
  const key = await resolveRemoveBgKey()
  if (!key) return needsKey('Add a remove.bg API key in Settings → AI · API keys to remove image backgrounds.')
  const picture = /^data:[^,]*;base64,(.+)$/s.exec(dataUrl)?.[1]
  if (!picture) return refused('Background removal needs an embedded image (insert it first).')
  try {
    const answer = await send('remove.bg', REMOVE_BACKGROUND_ADDRESS, {
      method: 'POST',
      headers: { 'x-api-key': key },
      body: new URLSearchParams({ image_file_b64: picture, size: 'auto' }),
    })
    if (!answer) {
      return refused(
        'Background removal has no on-device model, and AI is set to run on this device, so the image was not sent to remove.bg.',
      )
    }
    if (answer.status === 403)
      return needsKey('Your remove.bg key was rejected or is out of credits. Check it in Settings → AI · API keys.')
    if (!answer.ok) return refused(`Background removal failed (${answer.status}). ${hideKey(await answer.text(), key).slice(0, 120)}`)
    return { ok: true, dataUrl: `data:image/png;base64,${Buffer.from(await answer.arrayBuffer()).toString('base64')}` }
  } catch (error) {
    return refused(`Could not reach the background remover: ${messageOf(error)}`)
  }
}
