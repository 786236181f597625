import { DOMParser } from '@xmldom/xmldom'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import type { DrawDocV2 } from '../doc/types.ts'
import { drawBoxToSvg } from '../render/svg.ts'
import { importSvgText, keepFallbacksAsVectors } from './importSvg.ts'
import type { XmlNode } from './tree.ts'

const SIDE = 100
const star = 'M50 8L75 88 10 38H90L25 88Z'
const stops = '<stop offset="0.1" stop-color="#fd0"/><stop offset="0.9" stop-color="#06c" stop-opacity="0.7"/>'
const file = (inner: string, root = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" width="${SIDE}" height="${SIDE}" ${root}>${inner}</svg>`

const FILES: Readonly<Record<string, string>> = {
  shapes: file(
    `<circle cx="30" cy="30" r="20" fill="teal"/><ellipse cx="70" cy="30" rx="20" ry="10"/><rect x="10" y="60" width="30" height="25" rx="8" ry="4" fill="#c30"/><polygon points="60,60 90,60 75,90" fill="olive"/>`,
  ),
  'fill rules': file(`<path d="${star}" fill-rule="evenodd"/>`),
  strokes: file(
    `<g fill="none" stroke="navy" stroke-width="8"><path d="M15 20H60L30 50" stroke-linejoin="bevel"/><path d="M20 80H85" stroke-linecap="round" stroke-dasharray="1 14"/></g>`,
  ),
  arcs: file(`<path d="M20 60A30 20 30 1 1 70 70z" fill="purple"/><path d="M10 20q20-20 40 0t40 0" fill="none" stroke="#000"/>`),
  'a view box': file(`<path d="${star}" fill="green"/>`, 'viewBox="-10 20 120 60" preserveAspectRatio="xMaxYMin slice"'),
  'transforms within each other': file(
    `<g transform="translate(50 50) rotate(30)"><rect x="-30" y="-10" width="60" height="20" transform="skewX(20) scale(1 1.5)"/></g>`,
  ),
  'linear gradients': file(
    `<linearGradient id="a" x2="0.5" y2="0.5" spreadMethod="reflect">${stops}</linearGradient><linearGradient id="b" xlink:href="#a" gradientTransform="rotate(40)"/><rect width="100" height="45" fill="url(#a)"/><rect y="50" width="100" height="45" fill="url(#b)"/>`,
  ),
  'radial gradients': file(
    `<radialGradient id="a" fx="0.3" r="0.6">${stops}</radialGradient><radialGradient id="b" xlink:href="#a" gradientUnits="userSpaceOnUse" cx="50" cy="75" r="20" fx="50"/><rect width="100" height="45" fill="url(#a)"/><rect y="50" width="100" height="45" fill="url(#b)"/>`,
  ),
  'clips within clips': file(
    `<clipPath id="c"><rect x="20" y="20" width="60" height="60"/></clipPath><clipPath id="d" clip-path="url(#c)"><path d="${star}"/></clipPath><g clip-path="url(#d)"><rect width="100" height="50" fill="red"/><rect y="50" width="100" height="50" fill="blue"/></g>`,
  ),
  'a clip in shares of its object': file(
    `<clipPath id="c" clipPathUnits="objectBoundingBox"><circle cx="0.5" cy="0.5" r="0.4"/></clipPath><rect x="10" y="20" width="80" height="50" clip-path="url(#c)"/>`,
  ),
  'a mask': file(
    `<mask id="m"><circle cx="50" cy="50" r="35" fill="#fff"/><circle cx="50" cy="50" r="15"/></mask><rect width="100" height="100" fill="green" mask="url(#m)"/>`,
  ),
  'a pattern that counts in shares of the page': file(
    `<pattern id="p" width="10%" height="10%" patternUnits="userSpaceOnUse"><rect width="5" height="5" fill="#a0f"/></pattern><path d="${star}" fill="url(#p)" stroke="#000"/>`,
  ),
  'a pattern on a stroke': file(
    `<pattern id="p" width="10" height="10" patternUnits="userSpaceOnUse"><rect width="5" height="10" fill="#a0f"/></pattern><path d="M20 50H80" stroke="url(#p)" stroke-width="30"/>`,
  ),
  'a filter': file(
    `<filter id="f" x="0" y="0" width="1.4" height="1.4"><feOffset dx="12" dy="8"/></filter><rect x="10" y="10" width="50" height="50" fill="brown" filter="url(#f)"/>`,
  ),
  'what is used': file(
    `<defs><symbol id="s" viewBox="0 0 10 10"><path d="M0 0h10L5 10z"/></symbol><g id="g" fill="gold"><circle r="12"/></g></defs><use xlink:href="#s" x="10" y="10" width="40" height="40" fill="teal"/><use xlink:href="#g" x="70" y="70" opacity="0.5"/>`,
  ),
  markers: file(
    `<marker id="m" orient="auto" markerWidth="4" markerHeight="4" refX="2" refY="2"><path d="M0 0L4 2 0 4z" fill="red"/></marker><path d="M15 80L50 20 85 80" fill="none" stroke="#000" stroke-width="4" opacity="0.6" marker-start="url(#m)" marker-mid="url(#m)" marker-end="url(#m)"/>`,
  ),
  'an outline below its shape': file(`<path d="${star}" fill="gold" stroke="#000" stroke-width="10" paint-order="stroke"/>`),
  'a file that is see-through and clipped': file(
    `<clipPath id="c"><circle cx="50" cy="50" r="40"/></clipPath><rect width="100" height="100" fill="green"/>`,
    'opacity="0.5" clip-path="url(#c)"',
  ),
  'styles by rules': file(
    `<style>.a{fill:#08f}g>rect{fill:#f80!important}</style><g><rect width="50" height="50" class="a"/></g><circle cx="75" cy="75" r="20" class="a"/>`,
  ),
  'an inner page': file(
    `<svg x="20" y="20" width="50%" height="40" viewBox="0 0 10 10"><circle cx="5" cy="5" r="7" fill="crimson"/></svg>`,
  ),
}

function redrawn(text: string): string {
  let count = 0
  const parse = (xml: string) => new DOMParser().parseFromString(xml, 'text/xml') as unknown as XmlNode
  const result = keepFallbacksAsVectors(importSvgText(text, parse, { mode: 'import', newId: (prefix) => `${prefix}-${++count}` }))
  const { assets, height: h, layers, width: w } = result
  const shown = layers.map((layer, at) => ({ ...layer, id: `l${at}`, kind: 'vector', locked: false, objects: layer.nodes }))
  return drawBoxToSvg({ assets, swatches: [], artboards: [], layers: shown } as unknown as DrawDocV2, { x: 0, y: 0, w, h })
}
const pixelsOf = (svg: string) => sharp(Buffer.from(svg)).resize(SIDE, SIDE, { fit: 'fill' }).ensureAlpha().raw().toBuffer()

/** The share of pixels that are plainly of another colour. */
async function difference(one: string, other: string): Promise<number> {
  const [a, b] = await Promise.all([pixelsOf(one), pixelsOf(other)])
  const seen = (pixels: Uint8Array, at: number, channel: number) =>
    ((pixels[at + channel] ?? 0) * (channel === 3 ? 255 : (pixels[at + 3] ?? 0))) / 255
  let off = 0
  for (let at = 0; at < a.length; at += 4)
    if ([0, 1, 2, 3].some((channel) => Math.abs(seen(a, at, channel) - seen(b, at, channel)) > 40)) off++
  return off / (SIDE * SIDE)
}

test.each(Object.entries(FILES))('an imported file looks as before: %s', async (_, text) => {
  expect(await difference(redrawn(text), text)).toBeLessThan(0.01)
})
