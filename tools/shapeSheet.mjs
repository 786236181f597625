// Draws every diagram shape on one page in two themes, to be looked at after a change: node tools/shapeSheet.mjs [theme …]
import { mkdirSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { createServer } from 'vite'

const root = fileURLToPath(new URL('..', import.meta.url))
const server = await createServer({ root, configFile: false, appType: 'custom', server: { middlewareMode: true, ws: false } })
const { SHAPE_CATEGORIES, shapesInCategory } = await server.ssrLoadModule('/shared/diagrams/registry.ts')
const { createDiagramShape } = await server.ssrLoadModule('/shared/diagrams/pages.ts')
const { mapToSvg } = await server.ssrLoadModule('/shared/diagrams/svg/diagram.ts')

const WIDTH = 1900
const nodes = []
let [x, y, row] = [0, 0, 0]
const put = (shape, at, fields) => nodes.push(createDiagramShape(shape, at.x, at.y, fields))
for (const category of SHAPE_CATEGORIES) {
  y += row + 40
  put('wf-heading', { x: 0, y }, { label: category, width: 400 })
  ;[x, row] = [0, 0]
  y += 50
  for (const shape of shapesInCategory(category)) {
    const scale = Math.min(1, 230 / shape.w, 200 / shape.h)
    const [width, height] = [shape.w * scale, shape.h * scale]
    if (x + width > WIDTH) [x, y, row] = [0, y + row + 44, 0]
    put(shape.id, { x, y }, { width, height })
    put(
      'note',
      { x, y: y + height + 2 },
      { label: shape.id, width: Math.max(90, width), height: 16, color: '#888888', style: { fontSize: 8, textAlign: 'left' } },
    )
    x += Math.max(90, width) + 24
    row = Math.max(row, height)
  }
}
const themes = process.argv.length > 2 ? process.argv.slice(2) : ['ombrix', 'dark']
const sheets = themes.map((theme) => mapToSvg({ version: 1, nodes, edges: [], viewport: { x: 0, y: 0, zoom: 1 }, settings: { theme } }).svg)
const font = `@font-face{font-family:'Material Symbols Outlined';src:url(file://${root}node_modules/material-symbols/material-symbols-outlined.woff2)}`
mkdirSync(`${root}out`, { recursive: true })
writeFileSync(
  `${root}out/shapes.html`,
  `<!doctype html><meta charset="utf-8"><style>${font}body{margin:0}svg{display:block}</style>${sheets.join('')}`,
)
console.log(`${root}out/shapes.html`)
await server.close()
