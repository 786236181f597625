// The fonts of diagrams that leave the application: the text font as style
// sheet, icons as outlines, so that a picture needs nothing on the other side.
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { Worker } from 'node:worker_threads'
import type { IconOutlines } from '../../shared/diagrams/svg/node.ts'

const { resolve } = createRequire(import.meta.url)

let textFont: Promise<string> | undefined
/** "Inter" for every script that it has, as font faces with the files inside. */
export function textFontCss(): Promise<string> {
  textFont ??= readTextFont().catch(() => '')
  return textFont
}

async function readTextFont(): Promise<string> {
  const css = await readFile(resolve('@fontsource-variable/inter/wght.css'), 'utf8')
  const files = [...new Set([...css.matchAll(/\.\/files\/([\w-]+\.woff2)/g)].map((match) => match[1] ?? ''))]
  const inside = await Promise.all(
    files.map(async (file) => {
      const bytes = await readFile(resolve(`@fontsource-variable/inter/files/${file}`))
      return [`./files/${file}`, `data:font/woff2;base64,${bytes.toString('base64')}`] as const
    }),
  )
  return inside.reduce((text, [file, address]) => text.replace(file, address), css.replaceAll('Inter Variable', 'Inter'))
}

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
