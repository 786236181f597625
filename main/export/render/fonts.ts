// The fonts that come with the application, for pages that are rendered out of sight: they load nothing by themselves.
import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { MARK_FACES, MARK_RANGE } from '../../../shared/design/render/noteMarks.ts'

const { resolve } = createRequire(import.meta.url)

interface Family {
  name: string
  hasItalic?: true
  /** Others than regular and bold. */
  hasAllWeights?: true
  hasNoBold?: true
}
/**
 * As documents call them. Faces of one weight each: a variable font gets into a PDF as nameless outlines. Their letters are as wide as
 * those of the variable fonts in the window.
 */
const FAMILIES: Readonly<Record<string, Family>> = {
  Inter: { name: 'inter', hasItalic: true, hasAllWeights: true },
  Lexend: { name: 'lexend', hasAllWeights: true },
  'Atkinson Hyperlegible': { name: 'atkinson-hyperlegible', hasItalic: true },
  'Patrick Hand': { name: 'patrick-hand', hasNoBold: true },
}
const USUAL_WEIGHTS = ['400', '700']

/** The style sheets with the weights that the text asks for. */
function sheetsOf(family: string, text: string): string[] {
  const { name, hasAllWeights, hasItalic, hasNoBold } = FAMILIES[family] as Family
  const named = hasAllWeights ? [...text.matchAll(/font-weight(?:="|:\s*)([1-9]00)\b/g)].map(([, weight = '']) => weight) : []
  return [...new Set([...(hasNoBold ? ['400'] : USUAL_WEIGHTS), ...named])]
    .sort()
    .flatMap((weight) => (hasItalic ? [weight, `${weight}-italic`] : [weight]))
    .map((face) => `@fontsource/${name}/${face}.css`)
}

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

const marks = MARK_FACES.flatMap(({ style, data }) =>
  [400, 700].map(
    (weight) => `@font-face{font-family:Inter;font-weight:${weight};font-style:${style};src:url(${data});unicode-range:${MARK_RANGE}}`,
  ),
).join('')

const known = new Map<string, Promise<string>>()

/** Rules for those of our fonts that the text names. Without one, the page falls back to the next of its list. */
export async function fontFaces(text: string): Promise<string> {
  const sheets = Object.keys(FAMILIES).flatMap((family) => (text.includes(family) ? sheetsOf(family, text) : []))
  const rules = sheets.map((sheet) => {
    const read = known.get(sheet) ?? readSheet(sheet)
    known.set(sheet, read)
    return read.catch((fault: unknown) => {
      known.delete(sheet)
      console.error(`[export] the font ${sheet} could not be read:`, fault)
      return ''
    })
  })
  return (await Promise.all(rules)).join('') + (text.includes('Inter') ? marks : '')
}

/** True where the range of a face has one of the letters, or there is none. */
function hasLetters(rule: string, letters: readonly number[]): boolean {
  const range = /unicode-range:\s*([^;}]+)/.exec(rule)?.[1]
  if (!range) return true
  const spans = range.split(',').map((span) => {
    const [from = '', to = from] = span.trim().replace(/^U\+/i, '').split('-')
    return [Number.parseInt(from, 16), Number.parseInt(to, 16)] as const
  })
  return letters.some((letter) => spans.some(([from, to]) => letter >= from && letter <= to))
}

/** A picture reads no fonts of the page or program that shows it: those of its words stand in it, as far as they are needed. */
export async function svgWithFonts(svg: string): Promise<string> {
  const words = [...svg.matchAll(/<text[\s>][\s\S]*?<\/text>/g)].map(([text]) => text.replace(/<[^>]*>/g, '')).join('')
  if (!words) return svg
  const letters = [...new Set(words)].map((letter) => letter.codePointAt(0) ?? 0)
  const isItalic = /font-style(?:="|:\s*)italic/.test(svg)
  const isWanted = (rule: string) => {
    const weight = /font-weight:\s*(\d+)/.exec(rule)?.[1] ?? '400'
    const isNamed = weight === '400' || new RegExp(`font-weight(?:="|:\\s*)(?:${weight}|bold)`).test(svg)
    return isNamed && (isItalic || !/font-style:\s*italic/.test(rule)) && hasLetters(rule, letters)
  }
  const rules = [...(await fontFaces(svg)).matchAll(/@font-face\s*{[^}]*}/g)].map(([rule]) => rule).filter(isWanted)
  return rules.length ? svg.replace(/>/, () => `><style>${rules.join('')}</style>`) : svg
}
