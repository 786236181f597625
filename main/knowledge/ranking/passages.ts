// Cuts texts into passages and picks those that speak of a question.
import { queryTerms, termVariants } from './terms.ts'

export const PASSAGE_GAP = '\n…\n'
const PASSAGE_SIZE = 800
const PASSAGES_PER_SOURCE = 2
export const PASSAGE_TEXT_CAP = 6000
/** However often a passage repeats a word, it counts no more than this. */
const MOST_PER_TERM = 6

/** At most `size` long where lines allow it. */
export function chunkPassageText(text: string, size = PASSAGE_SIZE): string[] {
  const whole = text.replaceAll('\r', '').trim()
  if (!whole) return []
  if (whole.length <= size) return [whole]
  const chunks: string[] = []
  const close = (chunk: string) => {
    if (chunk.trim()) chunks.push(chunk.trim())
  }
  let current = ''
  for (const line of whole.split(/\n+/)) {
    if (current && current.length + 1 + line.length > size) {
      close(current)
      current = line
    } else current = current ? `${current}\n${line}` : line
    while (current.length > 1.5 * size) {
      close(current.slice(0, size))
      current = current.slice(size)
    }
  }
  close(current)
  return chunks
}

function occurrences(text: string, word: string): number {
  let count = 0
  for (let at = text.indexOf(word); at >= 0 && count < MOST_PER_TERM; at = text.indexOf(word, at + word.length)) count++
  return count
}

/** `terms` with their variants, worked out once for many texts. */
export const variantsOf = (terms: readonly string[]): string[][] => terms.map(termVariants)

/** Takes a text in lower case. */
export function scoreVariants(text: string, variants: readonly (readonly string[])[]): number {
  let score = 0
  for (const forms of variants) {
    let most = 0
    for (const form of forms) most = Math.max(most, occurrences(text, form))
    score += most
  }
  return score
}
export const scoreHay = (text: string, terms: readonly string[]): number => scoreVariants(text.toLowerCase(), variantsOf(terms))

/** The best passages with their scores; equal ones in the order of the text. */
export function bestPassages(text: string, variants: readonly (readonly string[])[]): { passages: string[]; score: number } {
  const chunks = chunkPassageText(text)
  const best = chunks
    .map((chunk) => ({ chunk, score: scoreVariants(chunk.toLowerCase(), variants) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, PASSAGES_PER_SOURCE)
  const passages = best.length ? best.map(({ chunk }) => chunk) : [chunks[0] ?? text.slice(0, PASSAGE_SIZE)]
  return { passages, score: best.reduce((sum, { score }) => sum + score, 0) }
}

export function selectPassages(query: string, text: string, maxChars = PASSAGE_TEXT_CAP): string {
  return bestPassages(text, variantsOf(queryTerms(query)))
    .passages.join(PASSAGE_GAP)
    .slice(0, maxChars)
}

function firstPlace(text: string, words: readonly string[]): number {
  const places = words.map((word) => text.indexOf(word)).filter((place) => place >= 0)
  return places.length ? Math.min(...places) : -1
}

export function makeTermSnippet(text: string, terms: readonly string[]): string {
  const place = firstPlace(text.toLowerCase(), terms)
  if (place < 0) return text.slice(0, 160).trim()
  const start = Math.max(0, place - 60)
  return `${start ? '…' : ''}${text.slice(start, start + 200).trim()}${start + 200 < text.length ? '…' : ''}`
}

export function snippetFor(text: string, query: string, span = 200): string {
  const line = text.replace(/\s+/g, ' ').trim()
  const lower = line.toLowerCase()
  let place = firstPlace(lower, queryTerms(query).flatMap(termVariants))
  if (place < 0) place = firstPlace(lower, query.toLowerCase().split(/\s+/).filter(Boolean))
  if (place < 0) return line.slice(0, span).trim()
  const start = Math.max(0, place - 60)
  return `${start ? '… ' : ''}${line.slice(start, start + span).trim()}${start + span < line.length ? ' …' : ''}`
}
