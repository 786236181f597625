// Small files beside pictures of how they are to look: imported, written again as SVG, drawn, and compared.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { DOMParser } from '@xmldom/xmldom'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import type { DrawDocV2 } from '../doc/types.ts'
import { drawBoxToSvg } from '../render/svg.ts'
import { seededRandom } from '../seededRandom.ts'
import { importSvgText, keepFallbacksAsVectors } from './importSvg.ts'
import type { XmlNode } from './tree.ts'

const FOLDER = '../shared/svg-suite'
const COUNT = 120
/** Of these; the rest needs fonts, or what drawings do not hold. */
const WANTED = 100

function redrawn(text: string): string {
  let count = 0
  const parse = (xml: string) => new DOMParser({ errorHandler: () => undefined }).parseFromString(xml, 'text/xml') as unknown as XmlNode
  const result = keepFallbacksAsVectors(importSvgText(text, parse, { mode: 'import', newId: (prefix) => `${prefix}-${++count}` }))
  const { assets, height: h, layers, width: w } = result
  const shown = layers.map((layer, at) => ({ ...layer, id: `l${at}`, kind: 'vector', locked: false, objects: layer.nodes }))
  return drawBoxToSvg({ assets, swatches: [], artboards: [], layers: shown } as unknown as DrawDocV2, { x: 0, y: 0, w, h })
}

/** The share of pixels that are plainly of another colour. */
async function difference(svg: string, picture: Uint8Array): Promise<number> {
  const { data: wanted, info } = await sharp(picture).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  const made = await sharp(Buffer.from(svg)).resize(info.width, info.height, { fit: 'fill' }).ensureAlpha().raw().toBuffer()
  const seen = (pixels: Uint8Array, at: number, channel: number) =>
    ((pixels[at + channel] ?? 0) * (channel === 3 ? 255 : (pixels[at + 3] ?? 0))) / 255
  let off = 0
  for (let at = 0; at < wanted.length; at += 4)
    if ([0, 1, 2, 3].some((channel) => Math.abs(seen(wanted, at, channel) - seen(made, at, channel)) > 40)) off++
  return off / (info.width * info.height)
}

test('files from elsewhere look like their pictures', async () => {
  if (!existsSync(FOLDER)) return console.log(`${FOLDER} is absent: nothing compared`)
  const random = seededRandom(7)
  const all = readdirSync(FOLDER, { recursive: true })
    .map(String)
    .filter((name) => name.endsWith('.svg'))
  const chosen = all
    .sort()
    .map((name) => ({ name, at: random() }))
    .sort((a, b) => a.at - b.at)
    .slice(0, COUNT)
  const wrong: string[] = []
  for (const { name } of chosen) {
    const file = join(FOLDER, name)
    const isRight = await Promise.resolve()
      .then(() => difference(redrawn(readFileSync(file, 'utf8')), readFileSync(file.replace(/svg$/, 'png'))))
      .then(
        (share) => share <= 0.01,
        () => false,
      )
    if (!isRight) wrong.push(name)
  }
  expect(COUNT - wrong.length, wrong.join('\n')).toBeGreaterThanOrEqual(WANTED)
})
