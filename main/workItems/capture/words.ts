// Whole words in any script. The regular expressions' own word border knows the Latin letters only.

/** What cannot stand beside a whole word. */
const PART_OF_WORD = '\\p{L}\\p{M}\\p{N}_'
const PART = new RegExp(`[${PART_OF_WORD}]`, 'u')
const BEFORE = `(?<![${PART_OF_WORD}])`
const AFTER = `(?![${PART_OF_WORD}])`
/** Written without spaces, so that every place between two characters may be a border. */
const WITHOUT_SPACES =
  '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Thai}\\p{Script=Lao}\\p{Script=Khmer}\\p{Script=Myanmar}'
/** In Korean, what belongs to a name is written onto it. */
const OPEN_BORDER = new RegExp(`[${WITHOUT_SPACES}\\p{Script=Hangul}]`, 'u')
/** Words there have two characters more often than not. */
const SPACELESS_WORD = new RegExp(`[${WITHOUT_SPACES}]{2}`, 'gu')

/** `phrases` is the inside of a group; `open`: the last word may go on. */
export function wholeWords(phrases: string, { flags = 'iu', open = false } = {}): RegExp {
  return new RegExp(`${BEFORE}(?:${phrases})${open ? '' : AFTER}`, flags)
}

/** Where the name stands as a whole word, or -1. Every character of it counts literally. */
export function findWord(text: string, name: string): number {
  const first = OPEN_BORDER.test(name.slice(0, 1))
  const last = OPEN_BORDER.test(name.slice(-1))
  // One such character is part of many other words.
  if (!name || (first && name.length < 2)) return -1
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    const before = text.slice(Math.max(0, at - 2), at)
    const after = String.fromCodePoint(text.codePointAt(at + name.length) ?? 32)
    if ((first || !PART.test([...before].at(-1) ?? ' ')) && (last || !PART.test(after))) return at
  }
  return -1
}

/** One form for letters with accents and for apostrophes, however they were typed. Keeps what the user sees. */
export const plainText = (text: string): string => text.normalize('NFC').replace(/[‘’ʼ]/g, "'")

export const countWords = (text: string): number => text.replace(SPACELESS_WORD, '$& ').split(/\s+/).filter(Boolean).length

/** The rules know English words: of a text in another script they can say nothing. */
export const isLatin = (text: string): boolean => !/(?!\p{Script=Latin})\p{L}/u.test(text)

/** At most so many characters, the last one "…" when something was cut. */
export function cutText(text: string, most: number, kept = most - 3): string {
  return text.length > most ? `${text.slice(0, kept).replace(/[\uD800-\uDBFF]$/, '')}…` : text
}
