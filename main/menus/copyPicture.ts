// Puts a picture of a web page on the clipboard.
import { type Guest, platform } from '../platform/contract.ts'

const MOST = 48 * 1024 * 1024

export async function copyPicture(guest: Guest, source: string): Promise<void> {
  // The page itself can read what it may read, signed in as it is; others are asked for as anybody could.
  const read = await guest.run<string | null>(`(async () => {
    const blob = await (await fetch(${JSON.stringify(source)})).blob()
    if (!blob.size || blob.size > ${MOST} || !blob.type.startsWith('image/')) return null
    const bytes = new Uint8Array(await blob.arrayBuffer())
    let text = ''
    for (let at = 0; at < bytes.length; at += 32768) text += String.fromCharCode(...bytes.subarray(at, at + 32768))
    return btoa(text)
  })()`)
  const bytes = read ? Buffer.from(read, 'base64') : await download(source)
  const png = bytes && (await platform().pictures.convert(bytes, { format: 'png' }))
  if (png) await platform().clipboard.write([{ type: 'image/png', bytes: png }])
  else console.warn('[web-menu] the picture could not be copied')
}

async function download(source: string): Promise<Uint8Array | null> {
  if (!/^https?:/i.test(source)) return null
  try {
    const response = await fetch(source, { signal: AbortSignal.timeout(15_000) })
    const type = response.headers.get('content-type') ?? ''
    if (!response.ok || !type.startsWith('image/') || Number(response.headers.get('content-length') ?? 0) > MOST) return null
    const bytes = new Uint8Array(await response.arrayBuffer())
    return bytes.length <= MOST ? bytes : null
  } catch {
    return null
  }
}
