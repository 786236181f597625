// The same paths in other packages that draw, in a page of the same browser. They draw plain colours, without layers, blending and
// gradients, which favours them. Those that are not installed are left out.
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { startFlowPages } from '../../e2e/flowPage.ts'
import type { DrawDocV2, DrawNode } from '../../shared/draw/doc/types.ts'
import { pathToSvgD } from '../../shared/draw/geometry/path.ts'

const PEERS = { konva: 'konva/konva.min.js', paper: 'paper/dist/paper-core.min.js', fabric: 'fabric/dist/index.min.js' } as const
export type PeerName = keyof typeof PEERS
/** From picture to picture, in the middle; `opened` is until everything stands there. */
export interface PeerTimes {
  opened: number
  zoom: number
  pan: number
  move: number
}
interface PlainPath {
  d: string
  fill: string
}

function scriptOf(name: PeerName): string | undefined {
  const folders = createRequire(`${process.cwd()}/package.json`).resolve.paths(name) ?? []
  const file = folders.map((folder) => join(folder, PEERS[name])).find((path) => existsSync(path))
  return file && readFileSync(file, 'utf8')
}
const pathsOf = (objects: readonly DrawNode[]): PlainPath[] =>
  objects.flatMap((object) => {
    if (object.type === 'group') return pathsOf(object.children)
    if (object.type !== 'path') return []
    return { d: pathToSvgD(object.path), fill: object.fill.type === 'solid' ? object.fill.color : '#7c9cbf' }
  })

/** How each of them draws: what it makes of the paths, and one step of each kind. Written as text, since it runs in the page. */
const WAYS: Readonly<Record<PeerName, string>> = {
  konva: `(paths, host) => {
    const stage = new Konva.Stage({ container: host, width: 1600, height: 1000 })
    const layer = new Konva.Layer()
    const nodes = paths.map(({ d, fill }) => new Konva.Path({ data: d, fill, stroke: '#333333', strokeWidth: 1 }))
    layer.add(...nodes)
    layer.scale({ x: 0.35, y: 0.35 })
    stage.add(layer)
    return {
      pan: () => layer.x(layer.x() + 3),
      zoom: () => layer.scale({ x: layer.scaleX() * 1.01, y: layer.scaleY() * 1.01 }),
      move: () => nodes.at(-1).x(nodes.at(-1).x() + 3),
    }
  }`,
  paper: `(paths, host) => {
    const canvas = host.appendChild(Object.assign(document.createElement('canvas'), { width: 1600, height: 1000 }))
    paper.setup(canvas)
    paper.view.scale(0.35, [0, 0])
    const items = paths.map(({ d, fill }) => new paper.CompoundPath({ pathData: d, fillColor: fill, strokeColor: '#333333' }))
    return {
      pan: () => paper.view.translate([3, 0]),
      zoom: () => paper.view.scale(1.01),
      move: () => items.at(-1).translate([3, 0]),
    }
  }`,
  fabric: `(paths, host) => {
    const element = host.appendChild(document.createElement('canvas'))
    const canvas = new fabric.Canvas(element, { width: 1600, height: 1000, renderOnAddRemove: false })
    canvas.setZoom(0.35)
    const items = paths.map(({ d, fill }) => new fabric.Path(d, { fill, stroke: '#333333' }))
    canvas.add(...items)
    canvas.renderAll()
    return {
      pan: () => { canvas.relativePan(new fabric.Point(3, 0)); canvas.requestRenderAll() },
      zoom: () => { canvas.setZoom(canvas.getZoom() * 1.01); canvas.requestRenderAll() },
      move: () => { const item = items.at(-1); item.set({ left: item.left + 3 }); item.setCoords(); canvas.requestRenderAll() },
    }
  }`,
}
const MEASURE = `async (make, paths) => {
  const host = document.body.appendChild(document.createElement('div'))
  const picture = () => new Promise(requestAnimationFrame)
  await picture()
  const start = performance.now()
  const steps = make(paths, host)
  await picture()
  await picture()
  const times = { opened: performance.now() - start }
  for (const kind of ['zoom', 'pan', 'move']) {
    const gaps = []
    let last = await picture()
    for (let step = 0; step < 11; step++) {
      steps[kind]()
      const now = await picture()
      gaps.push(now - last)
      last = now
    }
    times[kind] = gaps.sort((a, b) => a - b)[5]
  }
  return times
}`

export async function timePeers(doc: DrawDocV2): Promise<Partial<Record<PeerName, PeerTimes>>> {
  const names = Object.keys(PEERS) as PeerName[]
  const scripts = names.flatMap((name) => {
    const script = scriptOf(name)
    return script === undefined ? [] : [{ name, script }]
  })
  const times: Partial<Record<PeerName, PeerTimes>> = {}
  if (!scripts.length) return times
  const paths = JSON.stringify(doc.layers.flatMap((layer) => (layer.kind === 'vector' ? pathsOf(layer.objects) : [])))
  const pages = await startFlowPages()
  try {
    for (const { name, script } of scripts)
      times[name] = await pages.inPage((page) => page.run<PeerTimes>(`${script}\n;(${MEASURE})(${WAYS[name]}, ${paths})`))
  } finally {
    await pages.end()
  }
  return times
}
