// Cuts the text of a source into the passages that the index keeps.
import { createHash } from 'node:crypto'

/** Another version makes every stored passage stale, and the next sweep cuts all sources anew. */
export const CHUNK_PARAMS_VERSION = 'v2'
export const CHUNK_TARGET_CHARS = 1200
export const CHUNK_MIN_CHARS = 200

export const contentHash = (title: string, text: string): string =>
  createHash('sha1').update(`${CHUNK_PARAMS_VERSION}\0${title}\0${text}`).digest('hex')

/** Joins neighbours as long as the result stays within the size, or the piece so far is under the least size. */
function pack(pieces: readonly string[], gap: string, least: number): string[] {
  const packed: string[] = []
  let current = ''
  for (const piece of pieces) {
    if (current && current.length >= least && current.length + gap.length + piece.length > CHUNK_TARGET_CHARS) {
      packed.push(current)
      current = piece
    } else current = current ? current + gap + piece : piece
  }
  return current ? [...packed, current] : packed
}

/** Whole sentences, in order, without overlap: a text without sentences is one passage, however long. */
export function chunkText(text: string): string[] {
  const units = text
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean)
    .flatMap((paragraph) => (paragraph.length <= CHUNK_TARGET_CHARS ? [paragraph] : pack(paragraph.split(/(?<=[.!?])\s+/), ' ', 0)))
  return pack(units, '\n\n', CHUNK_MIN_CHARS)
}
