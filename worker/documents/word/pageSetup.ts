// The paper, margins and running lines of a Word file.
import { decodeXML } from 'entities'
import type { DocPageSetup, RunningLine } from '../../../shared/writing/pageSetup.ts'
import { paperTwips } from './write.ts'

/** The parts of a Word file by their name, as text. */
export type WordParts = ReadonlyMap<string, string>

const attribute = (tag: string, name: string): string | undefined => new RegExp(`\\s${name}="([^"]*)"`).exec(tag)?.[1]
const numberIn = (tag: string, name: string): number | undefined => {
  const value = Number(attribute(tag, name) ?? Number.NaN)
  return Number.isFinite(value) ? value : undefined
}

function endingIn(parts: WordParts, end: string): string | undefined {
  for (const [name, text] of parts) if (name.toLowerCase().endsWith(end)) return text
  return undefined
}

/** Stands for the number of a page, or of all pages. */
const PAGE = '\uE000'
const PAGE_FIELD = /\b(?:NUMPAGES|SECTIONPAGES|PAGE)\b/
const signOf = (_field: string, code: string) => (PAGE_FIELD.test(code) ? `<w:t>${PAGE}</w:t>` : '')

/** "Our book – Page 3 of 14": without the numbers, the words around them say nothing. */
const withoutPages = (line: string) =>
  line
    .replace(/\uE000\s*(?:[/|–—-]|\p{L}{1,3}\.?)\s*\uE000/gu, PAGE)
    .replace(/(?<!\p{L})(?:pages?|pg\.?|p\.|seite|s\.|página|pagina|pág\.|pag\.|sida|side|strona|str\.)\s*\uE000/giu, PAGE)
    .replace(/^[\s–—|·•/([-]*\uE000[\s–—|·•/)\],:-]*|[\s–—|·•/([,:-]*\uE000[\s–—|·•/)\]-]*$/g, '')
    .replace(/\s*\uE000/g, '')

/** What a line at the head or foot says, without the numbers of pages. */
export function runningText(part: string): string {
  const written = part
    .replace(/<w:fldSimple\b[^>]*\sw:instr="([^"]*)"[\s\S]*?<\/w:fldSimple>/g, signOf)
    .replace(/<w:instrText\b[^>]*>([^<]*)<\/w:instrText>/g, signOf)
    // The number that was last shown is no text of the line.
    .replace(/w:fldCharType="separate"[\s\S]*?w:fldCharType="end"/g, '')
  // What stands in cells, at tabs and in lines of its own does not run together.
  const pieces = written.matchAll(/<w:t(?:\s[^>]*)?>([^<]*)<\/w:t>|<w:(?:tab|br|ptab)\b|<\/w:p>/g)
  return withoutPages(decodeXML([...pieces].map((match) => match[1] ?? ' ').join('')).replace(/\s+/g, ' ')).trim()
}

function runningLine(parts: WordParts, main: string, kind: 'header' | 'footer'): RunningLine | undefined {
  const references = main.match(new RegExp(`<w:${kind}Reference\\b[^>]*>`, 'g')) ?? []
  const reference = references.find((tag) => attribute(tag, 'w:type') === 'default') ?? references[0]
  const id = reference && attribute(reference, 'r:id')
  const links = endingIn(parts, 'word/_rels/document.xml.rels')?.match(/<Relationship\b[^>]*>/g) ?? []
  const target = links.find((tag) => attribute(tag, 'Id') === id)
  const name = target && attribute(target, 'Target')?.replace(/^\/(?:word\/)?/, '')
  const part = name && [...parts].find(([own]) => own.toLowerCase() === `word/${name.toLowerCase()}`)?.[1]
  if (!id || !part) return undefined
  const showPageNumber = /<w:fldSimple\b[^>]*\sw:instr="[^"]*\bPAGE\b|<w:instrText\b[^>]*>[^<]*\bPAGE\b/.test(part)
  const text = runningText(part)
  return text || showPageNumber ? { ...(text && { text }), ...(showPageNumber && { showPageNumber }) } : undefined
}

/** Nothing when the parts hold no document. */
export function parseDocxPageSetup(parts: WordParts): DocPageSetup | undefined {
  const main = endingIn(parts, 'word/document.xml')
  if (main === undefined) return undefined
  const section = /<w:sectPr\b[\s\S]*?<\/w:sectPr>/.exec(main)?.[0] ?? ''
  const paper = /<w:pgSz\b[^>]*>/.exec(section)?.[0] ?? ''
  const edges = /<w:pgMar\b[^>]*>/.exec(section)?.[0] ?? ''
  const width = numberIn(paper, 'w:w') ?? 0
  const height = numberIn(paper, 'w:h') ?? 0
  // Not every program says it in words as well.
  const isWide = width && height ? width > height : attribute(paper, 'w:orient') === 'landscape'
  const short = isWide ? height || width : width
  const isA4 = short > 0 && Math.abs(short - paperTwips.a4.width) < Math.abs(short - paperTwips.letter.width)
  const margin = (side: string) => Math.round(((numberIn(edges, `w:${side}`) ?? 1440) / 1440) * 100) / 100
  const header = runningLine(parts, main, 'header')
  const footer = runningLine(parts, main, 'footer')
  return {
    size: isA4 ? 'a4' : 'letter',
    orientation: isWide ? 'landscape' : 'portrait',
    margin: { top: margin('top'), right: margin('right'), bottom: margin('bottom'), left: margin('left') },
    ...(header && { header }),
    ...(footer && { footer }),
  }
}
