// The form in which texts are compared: without regard to case and accents, in any script.
import { bareLetters } from '../../../shared/bareLetters.ts'

const MARKS = /[\u0300-\u036f]/g
// biome-ignore lint/suspicious/noControlCharactersInRegex: plain English text is by far the most common and needs no more
const PLAIN = /^[\x00-\x7f]*$/

export const fold = (text: string): string =>
  PLAIN.test(text) ? text.toLowerCase() : bareLetters(text.normalize('NFD').replace(MARKS, '').toLowerCase().normalize('NFC'))
