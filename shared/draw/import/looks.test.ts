// Drawings from elsewhere look as they did: small files are imported, written again as SVG, drawn, and compared with the file itself.
import { DOMParser } from '@xmldom/xmldom'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import type { DrawDocV2 } from '../doc/types.ts'
import { drawBoxToSvg } from '../render/svg.ts'
import { importSvgText, keepFallbacksAsVectors } from './importSvg.ts'
import type { XmlNode } from './tree.ts'

const LEAF = 'M20 80 C20 30 60 20 80 20 C80 60 60 80 20 80 Z'
const GROUND = '<rect width="100" height="100" fill="#fff"/>'
const CASES: Record<string, string> = {
  'shapes of every kind':
    '<rect x="5" y="5" width="40" height="30" rx="8" fill="teal"/><circle cx="70" cy="20" r="15"/><ellipse cx="30" cy="70" rx="25" ry="12" fill="gold"/><polygon points="60,60 90,60 75,90" fill="crimson"/><polyline points="5,45 50,50 95,45" fill="none" stroke="navy" stroke-width="4"/>',
  'arcs and curves':
    '<path d="M10 50 A40 25 20 1 1 90 50 L50 90 Z" fill="#88c"/><path d="M10 90 q20 -40 40 0 t40 0" fill="none" stroke="#400" stroke-width="5"/>',
  'moved, turned and skewed':
    '<g transform="translate(50 50) rotate(30)"><rect x="-20" y="-10" width="40" height="20" fill="orange"/><g transform="scale(.5) skewX(20)"><rect x="10" y="30" width="60" height="30"/></g></g>',
  'paints that are handed down':
    '<g fill="green" stroke="black" stroke-width="6"><rect x="10" y="10" width="30" height="30"/><rect x="55" y="10" width="30" height="30" fill="none"/><g fill="inherit" stroke="red"><rect x="30" y="55" width="40" height="30"/></g></g>',
  'rules of a style sheet':
    '<style>.a{fill:purple}.a.b{fill:#0a0;stroke:#000;stroke-width:4}#c{opacity:.4}</style><rect class="a" width="40" height="40"/><rect class="a b" x="50" width="40" height="40"/><circle id="c" cx="50" cy="70" r="25"/>',
  'holes by both rules':
    '<path d="M5 5H45V45H5Z M15 15H35V35H15Z" fill-rule="evenodd"/><path d="M55 5H95V45H55Z M65 15H85V35H65Z" fill="#08f"/>',
  'dashes, ends and corners':
    '<path d="M10 20H90" stroke="#000" stroke-width="8" stroke-dasharray="16 10" stroke-linecap="round"/><path d="M20 80L50 45L80 80" fill="none" stroke="#a00" stroke-width="14" stroke-linejoin="round"/>',
  'a gradient along a line':
    '<linearGradient id="g" x1="0" y1="0" x2="1" y2="1"><stop stop-color="red"/><stop offset=".5" stop-color="gold"/><stop offset="1" stop-color="blue"/></linearGradient><rect x="10" y="10" width="80" height="80" fill="url(#g)"/>',
  'a gradient in the space of the drawing, turned':
    '<linearGradient id="g" gradientUnits="userSpaceOnUse" x1="10" x2="90" gradientTransform="rotate(45 50 50)"><stop stop-color="#fff"/><stop offset="1" stop-color="#060"/></linearGradient><circle cx="50" cy="50" r="40" fill="url(#g)"/>',
  'a round gradient that another one completes':
    '<radialGradient id="a"><stop stop-color="#fff"/><stop offset="1" stop-color="#905"/></radialGradient><radialGradient id="b" href="#a" cx=".3" cy=".3" r=".8"/><rect x="10" y="10" width="80" height="80" fill="url(#b)"/>',
  'a pattern':
    '<pattern id="p" width="20" height="20" patternUnits="userSpaceOnUse"><rect width="10" height="10" fill="#06c"/></pattern><rect x="10" y="10" width="80" height="80" fill="url(#p)"/>',
  'a clip and a clip within it':
    '<clipPath id="a"><circle cx="50" cy="50" r="40"/></clipPath><clipPath id="b"><rect x="20" y="20" width="80" height="30"/></clipPath><g clip-path="url(#a)"><rect width="100" height="100" fill="#0aa" clip-path="url(#b)"/></g>',
  'a mask':
    '<mask id="m"><rect width="100" height="100" fill="#fff"/><circle cx="50" cy="50" r="25" fill="#000"/></mask><rect x="10" y="10" width="80" height="80" fill="#c40" mask="url(#m)"/>',
  'arrows at the ends of a line':
    '<marker id="m" markerWidth="4" markerHeight="4" refX="2" refY="2" orient="auto"><path d="M0 0L4 2L0 4Z" fill="#333"/></marker><path d="M15 80L50 30L85 80" fill="none" stroke="#333" stroke-width="5" marker-end="url(#m)" marker-mid="url(#m)"/>',
  'symbols that are used twice': `<symbol id="s" viewBox="0 0 100 100"><path d="${LEAF}"/></symbol><use href="#s" width="50" height="50" fill="green"/><use href="#s" x="50" y="50" width="50" height="50" fill="olive"/>`,
  'groups that let others through':
    '<rect x="10" y="10" width="50" height="50" fill="red"/><g opacity=".5"><rect x="30" y="30" width="50" height="50" fill="blue"/><rect x="50" y="50" width="40" height="40" fill="lime"/></g>',
  'the look of the file itself': `<path d="${LEAF}" fill="#063" stroke="#000" stroke-width="3" stroke-opacity=".5" fill-opacity=".6"/>`,
  'a part with a view of its own':
    '<svg x="25" y="25" width="50" height="50" viewBox="0 0 10 10"><rect width="20" height="5" fill="#808"/></svg>',
  'what is hidden':
    '<rect width="50" height="50" display="none"/><g visibility="hidden"><circle cx="70" cy="70" r="20"/><circle cx="30" cy="70" r="20" visibility="visible" fill="#c06"/></g>',
}

function redrawn(text: string): string {
  let count = 0
  const parse = (xml: string) => new DOMParser().parseFromString(xml, 'text/xml') as unknown as XmlNode
  const result = keepFallbacksAsVectors(importSvgText(text, parse, { mode: 'import', newId: (prefix) => `${prefix}-${++count}` }))
  const { assets, height: h, layers, width: w } = result
  const shown = layers.map((layer, at) => ({ ...layer, id: `l${at}`, kind: 'vector', locked: false, objects: layer.nodes }))
  return drawBoxToSvg({ assets, swatches: [], artboards: [], layers: shown } as unknown as DrawDocV2, { x: 0, y: 0, w, h })
}
const pixels = (svg: string) => sharp(Buffer.from(svg)).resize(200, 200, { fit: 'fill' }).flatten({ background: '#fff' }).raw().toBuffer()

test.each(Object.entries(CASES))('%s', async (_, content) => {
  const file = `<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100" viewBox="0 0 100 100">${GROUND}${content}</svg>`
  const [wanted, made] = await Promise.all([pixels(file), pixels(redrawn(file))])
  const isOff = (at: number) => [0, 1, 2].some((channel) => Math.abs((wanted[at + channel] ?? 0) - (made[at + channel] ?? 0)) > 40)
  const off = Array.from({ length: 40_000 }, (_, pixel) => isOff(pixel * 3)).filter(Boolean).length
  expect(off / 40_000).toBeLessThan(0.01)
})
