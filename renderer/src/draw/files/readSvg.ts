// SVG in this window: its text goes to the parser only after it was made safe, and is never put into the page.
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import {
  importSvgText,
  rasteriseImportFallbacks,
  type SvgImportOptions,
  type SvgImportResult,
} from '../../../../shared/draw/import/importSvg.ts'
import { decodeSvgBytes } from '../../../../shared/draw/import/safety.ts'
import type { XmlNode } from '../../../../shared/draw/import/tree.ts'
import { fitTexts } from './fitTexts.ts'
import { missingFonts } from './missingFonts.ts'
import { rasterisePart } from './rasterise.ts'

const MB = 1024 * 1024
export const MOST_FILE = 40 * MB

export const parseXml = (text: string): XmlNode => new DOMParser().parseFromString(text, 'application/xml')

/** Reading stops as soon as there is more than the cap: a small file may unpack to any size. */
export async function gunzipWithCap(bytes: Uint8Array, cap = MOST_FILE): Promise<Uint8Array> {
  const reader = new Blob([bytes as BlobPart]).stream().pipeThrough(new DecompressionStream('gzip')).getReader()
  const parts: Uint8Array[] = []
  let length = 0
  for (;;) {
    const { done, value } = await reader.read()
    if (done) break
    length += value.length
    if (length > cap) {
      void reader.cancel().catch(() => undefined)
      throw new Error(`the compressed SVG expands to more than ${Math.round(cap / MB)} MB`)
    }
    parts.push(value)
  }
  const whole = new Uint8Array(length)
  let at = 0
  for (const part of parts) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}

export async function importSvgBytes(
  bytes: Uint8Array,
  isPacked: boolean,
  options: Pick<SvgImportOptions, 'mode' | 'structure'>,
): Promise<{ text: string; result: SvgImportResult }> {
  const text = decodeSvgBytes(isPacked ? await gunzipWithCap(bytes) : bytes)
  const result = importSvgText(text, parseXml, { ...options, newId: drawId })
  const drawn = await rasteriseImportFallbacks(result, rasterisePart)
  if (!drawn.report.counts.texts) return { text, result: drawn }
  for (const name of await missingFonts(drawn.layers.flatMap(({ nodes }) => nodes)))
    drawn.report.note(`font:${name}`, `The font "${name}" is not on this computer; another one takes its place.`)
  await document.fonts?.ready
  return { text, result: { ...drawn, layers: drawn.layers.map((layer) => ({ ...layer, nodes: fitTexts(layer.nodes) })) } }
}
