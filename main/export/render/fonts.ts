// The fonts that come with the application, for pages that are rendered out of sight: they load nothing by themselves.
import { readdir, readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { MARK_FACES, MARK_RANGE } from '../../../shared/design/render/noteMarks.ts'

const { resolve } = createRequire(import.meta.url)

const sheetsOf = (name: string, ...faces: string[]) => faces.map((face) => `@fontsource/${name}/${face}.css`)

/**
 * The family as documents call it, with its style sheets. Faces of one weight each: a variable font gets into a PDF as
 * nameless outlines. Their letters are as wide as those of the variable fonts in the window.
 */
const FAMILIES: Readonly<Record<string, readonly string[]>> = {
  Inter: sheetsOf('inter', '400', '400-italic', '700', '700-italic'),
  Lexend: sheetsOf('lexend', '400', '700'),
  'Atkinson Hyperlegible': sheetsOf('atkinson-hyperlegible', '400', '400-italic', '700', '700-italic'),
}
const HAND = 'Patrick Hand'

const inline = (bytes: Buffer) => `data:font/woff2;base64,${bytes.toString('base64')}`

async function readSheet(name: string): Promise<string> {
  const path = resolve(name)
  const css = await readFile(path, 'utf8')
  const files = [...new Set([...css.matchAll(/url\(\.\/(files\/[\w-]+\.woff2)\)/g)].map((match) => match[1] ?? ''))]
  const inside = await Promise.all(files.map(async (file) => [file, inline(await readFile(join(dirname(path), file)))] as const))
  return inside
    .reduce((text, [file, address]) => text.replace(`./${file}`, address), css)
    .replace(/,\s*url\([^)]*\.woff\)\s*format\([^)]*\)/g, '')
}

/** The only one that is no package: it lies among the files of the window. */
async function readHand(): Promise<string> {
  const here = fileURLToPath(import.meta.url)
  const folder = join(here.slice(0, here.lastIndexOf(`${sep}core${sep}`)), 'renderer', 'assets')
  const file = (await readdir(folder)).find((name) => /^hand.*\.woff2$/.test(name))
  return file ? `@font-face{font-family:"${HAND}";src:url(${inline(await readFile(join(folder, file)))}) format("woff2")}` : ''
}

const marks = MARK_FACES.flatMap(({ style, data }) =>
  [400, 700].map(
    (weight) => `@font-face{font-family:Inter;font-weight:${weight};font-style:${style};src:url(${data});unicode-range:${MARK_RANGE}}`,
  ),
).join('')

const known = new Map<string, Promise<string>>()

/** Rules for those of our fonts that the text names. Without one, the page falls back to the next of its list. */
export async function fontFaces(text: string): Promise<string> {
  const rules = [...Object.keys(FAMILIES), HAND].map((family) => {
    if (!text.includes(family)) return ''
    const read =
      known.get(family) ?? (family === HAND ? readHand() : Promise.all((FAMILIES[family] ?? []).map(readSheet)).then((all) => all.join('')))
    known.set(family, read)
    return read.catch((fault: unknown) => {
      known.delete(family)
      console.error(`[export] the font ${family} could not be read:`, fault)
      return ''
    })
  })
  return (await Promise.all(rules)).join('') + (text.includes('Inter') ? marks : '')
}
