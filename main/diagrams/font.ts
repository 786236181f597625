// The icons of diagrams that leave the application, as outlines, so that a picture needs no icon font on the other side.
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type { IconOutlines } from '../../shared/diagrams/svg/node.ts'

const { resolve } = createRequire(import.meta.url)

// Unpacking the icon font takes a quarter of a second, in which nobody else would be served.
const READER = `
const { parentPort, workerData } = require('node:worker_threads')
const { readFileSync } = require('node:fs')
const font = require(workerData.fontkit).create(readFileSync(workerData.font))
const outlines = workerData.names.map((name) => {
  const { glyphs } = font.layout(name)
  return glyphs.length === 1 ? [name, glyphs[0].path.scale(1, -1).translate(0, font.unitsPerEm).toSVG()] : null
})
parentPort.postMessage(outlines.filter(Boolean))
`

const known = new Map<string, string>()

/** Outlines of the named icons; those that the font does not have are missing. Nothing when there is no font. */
export async function iconOutlines(names: readonly string[]): Promise<IconOutlines | undefined> {
  const wanted = names.filter((name) => /^[a-z\d_]+$/.test(name) && !known.has(name))
  if (!wanted.length) return known
  try {
    const workerData = { names: wanted, fontkit: resolve('fontkit'), font: resolve('material-symbols/material-symbols-outlined.woff2') }
    const found = await new Promise<[string, string][]>((done, fail) => {
      const worker = new Worker(READER, { eval: true, workerData })
      worker.once('message', done).once('error', fail)
      worker.once('exit', () => fail(new Error('The reader of the icon font ended early.')))
    })
    for (const [name, outline] of found) known.set(name, outline)
    return known
  } catch (fault) {
    console.error('[diagram] the icon font could not be read:', fault)
    return undefined
  }
}
