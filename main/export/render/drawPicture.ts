// Vector pictures with words, for office programs: only a browser knows the letters that such a picture brings along.
import { platform } from '../../platform/contract.ts'
import { withPolicy } from './render.ts'

/** What the platform draws at most along one side. */
const MOST_PIXELS = 8_000
const WORDS = /<(?:\w+:)?(?:text|foreignObject)\b/i

/** As pixels in its own size; null for a picture that needs no browser, or when it can't be drawn. */
export async function drawPicture(svg: Uint8Array): Promise<Uint8Array | null> {
  const text = Buffer.from(svg)
  if (!WORDS.test(text.toString('utf8'))) return null
  const { renderer, pictures } = platform()
  const natural = await pictures.measure(svg)
  if (!natural) return null
  const scale = Math.min(1, MOST_PIXELS / natural.width, MOST_PIXELS / natural.height)
  const size = { width: Math.max(1, Math.round(natural.width * scale)), height: Math.max(1, Math.round(natural.height * scale)) }
  const style = `<style>body{margin:0}img{display:block;width:${size.width}px;height:${size.height}px}</style>`
  const html = `<html><head>${style}</head><body><img src="data:image/svg+xml;base64,${text.toString('base64')}"></body></html>`
  const shot = await renderer.withPage(withPolicy(html), { size, transparent: true }, (page) => page.png(size)).catch(() => null)
  return shot?.png ?? null
}
