// Moving pictures for the chat, searched with the user's own key.
import type { GifAnswer, GifBytes, GifResult } from '../../bridge/families/gif.ts'
import { isObject } from '../../shared/records/common.ts'
import { resolveTenorKey } from '../db/settings.ts'
import { fetchPicture } from '../files/webPictures.ts'

const SERVICE = 'https://tenor.googleapis.com/v2'
const TIME = 15_000
const LARGEST_GIF_BYTES = 20 * 1024 * 1024

export async function searchGifs(query: string, limit = 24): Promise<GifAnswer> {
  const key = await resolveTenorKey()
  if (!key) return { ok: false, needsKey: true }
  const q = query.trim()
  const parameters = new URLSearchParams({
    key,
    client_key: 'ombridesk',
    limit: String(Math.min(50, Math.max(1, limit))),
    media_filter: 'tinygif,gif',
    contentfilter: 'medium',
    ...(q && { q }),
  })
  try {
    const answer = await fetch(`${SERVICE}/${q ? 'search' : 'featured'}?${parameters}`, { signal: AbortSignal.timeout(TIME) })
    const json: unknown = await answer.json()
    const fault = isObject(json) && isObject(json.error) && json.error.message
    if (!answer.ok) throw new Error(typeof fault === 'string' ? fault : '')
    return { ok: true, results: isObject(json) && Array.isArray(json.results) ? json.results.flatMap(readGif) : [] }
  } catch (error) {
    return { ok: false, error: (error instanceof Error && error.message) || 'GIF search failed.' }
  }
}

function readGif(given: unknown): GifResult[] {
  if (!isObject(given) || !isObject(given.media_formats)) return []
  const { gif, tinygif } = given.media_formats
  const full = isObject(gif) ? gif : tinygif
  const preview = isObject(tinygif) ? tinygif : gif
  if (!isObject(full) || !isObject(preview) || typeof full.url !== 'string' || typeof preview.url !== 'string') return []
  const [width, height] = Array.isArray(full.dims) ? full.dims : []
  return [
    {
      id: String(given.id),
      previewUrl: preview.url,
      url: full.url,
      width: Number(width) || 0,
      height: Number(height) || 0,
      description: typeof given.content_description === 'string' && given.content_description ? given.content_description : 'GIF',
    },
  ]
}

export async function fetchGif(address: string): Promise<GifBytes> {
  try {
    if (!/^https:\/\//i.test(address)) throw new Error('Only pictures of the web can be fetched.')
    const { bytes, mimeType } = await fetchPicture(address, { signal: AbortSignal.timeout(TIME) })
    if (bytes.length > LARGEST_GIF_BYTES) throw new Error('This picture is too large.')
    return { ok: true, bytes, mimeType }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error.message : String(error) }
  }
}
