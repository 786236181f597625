// Texts: parts of them, changes to them, and numbers and dates written out.
import { joined } from '../engine/operators.ts'
import type { Run } from '../engine/run.ts'
import { formatWithPattern } from '../formatWithPattern.ts'
import { readAmount, readNumber } from '../numbers.ts'
import { contentValue, FormulaError, fail, readTime, toText, type Value } from '../values.ts'
import { wildcardSearch } from './criteria.ts'
import { type Arguments, content, count, define, type FunctionTable, isMany, number, text, truth } from './define.ts'
import { compileRegex } from './regex.ts'

const ofText = (about: string, change: (text: string) => Value) => define('text', about, (args, run) => change(text(args, run, 0)))
const atLeast = (value: number, least: number) => (value >= least ? value : fail('#VALUE!'))

const toProper = (given: string) =>
  given.toLowerCase().replace(/(^|[^\p{L}])(\p{L})/gu, (_, before: string, letter: string) => before + letter.toUpperCase())

function substitute(args: Arguments, run: Run): string {
  const [given, old, fresh] = [text(args, run, 0), text(args, run, 1), text(args, run, 2)]
  if (args.length < 4) return old ? replaced(given, old, fresh) : given
  const occurrence = atLeast(count(args, run, 3), 1)
  if (!old) return given
  let at = -old.length
  for (let k = 0; k < occurrence; k++) {
    at = given.indexOf(old, at + old.length)
    if (at < 0) return given
  }
  return joined(given.slice(0, at), fresh, given.slice(at + old.length))
}

function replaced(given: string, old: string, fresh: string): string {
  const parts = given.split(old)
  return joined(...parts.flatMap((part, k) => (k ? [fresh, part] : [part])))
}

/** Every value of the arguments as text, ranges row by row. */
function texts(args: Arguments, run: Run): string[] {
  const all: string[] = []
  for (const operand of args) {
    if (isMany(operand, run)) {
      const read = operand.block(run)
      run.spend(read.height * read.width)
      read.each((element) => void all.push(toText(contentValue(element))))
    } else all.push(toText(operand.value(run)))
  }
  return all
}

function join(args: Arguments, run: Run): string {
  const [delimiter, skipBlank] = [text(args, run, 0), truth(args, run, 1)]
  const parts = texts(args.slice(2), run)
  const kept = skipBlank ? parts.filter((part) => part !== '') : parts
  return joined(...kept.flatMap((part, k) => (k ? [delimiter, part] : [part])))
}

/** Where the n-th delimiter begins, counted from the end when n is negative; -1 when there are not so many. */
function nthPlace(given: string, delimiter: string, n: number): number {
  let at = n > 0 ? -1 : given.length
  for (let k = 0; k < Math.abs(n); k++) {
    if (n < 0 && at === 0) return -1
    at = n > 0 ? given.indexOf(delimiter, at + 1) : given.lastIndexOf(delimiter, at - 1)
    if (at < 0) return -1
  }
  return at
}

/**
 * The text before or after the n-th delimiter. The fourth argument, 1, passes over the case of letters; with 1 as the fifth the end
 * of the text counts as a delimiter; the sixth stands in when there is none, and so does a text in place of the fourth.
 */
function besideDelimiter(args: Arguments, run: Run, cut: (given: string, at: number, length: number) => string): Value {
  const [given, delimiter, n] = [text(args, run, 0), text(args, run, 1), Math.floor(number(args, run, 2, 1))]
  if (!n) return fail('#VALUE!')
  const fourth = args[3]?.content(run) ?? 0
  const isFallback = args.length === 4 && typeof fourth === 'string'
  const anyCase = !isFallback && count(args, run, 3) === 1
  const place = (which: number) =>
    anyCase ? nthPlace(given.toLowerCase(), delimiter.toLowerCase(), which) : nthPlace(given, delimiter, which)
  const at = place(n)
  if (at >= 0) return cut(given, at, delimiter.length)
  const isAtEnd = count(args, run, 4) === 1 && (Math.abs(n) === 1 || place(n - Math.sign(n)) >= 0)
  if (isAtEnd) return cut(given, n > 0 ? given.length : 0, 0)
  return isFallback ? fourth : (args[5]?.value(run) ?? fail('#N/A'))
}

/** What VALUE promises to read: a number with thousands, a currency sign or "%". */
function readValue(given: Value): number {
  if (typeof given === 'number') return given
  if (typeof given === 'boolean') return fail('#VALUE!')
  const plain = given
    .trim()
    .replace(/^([-+]?)\s*[$€£¥]\s*/, '$1')
    .replace(/\s*[$€£¥]$/, '')
  const percent = plain.endsWith('%')
  const digits = percent ? plain.slice(0, -1).trim() : plain
  const value = /^[-+]?\d{1,3}(,\d{3})+(\.\d*)?$/.test(digits) ? Number(digits.replaceAll(',', '')) : readNumber(digits)
  if (value === undefined) return readAmount(given) ?? readTime(given) ?? fail('#VALUE!')
  return percent ? Number((value / 100).toPrecision(15)) : value
}

function search(args: Arguments, run: Run, find: (wanted: string, given: string, from: number) => number): number {
  const [wanted, given] = [text(args, run, 0), text(args, run, 1)]
  const from = atLeast(count(args, run, 2, 1), 1) - 1
  run.spend(given.length)
  const at = from > given.length ? -1 : find(wanted, given, from)
  return at < 0 ? fail('#VALUE!') : at + 1
}

/** Characters 128 to 159 as spreadsheets number them; the gaps are control characters. */
const WINDOWS = [...'€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008dŽ\u008f\u0090‘’“”•–—˜™š›œ\u009džŸ']

// The control characters are what CLEAN takes out.
const isPrintable = (letter: string) => letter >= ' '

export const textFunctions: FunctionTable = {
  LEFT: define('text, [count]', 'The first characters of a text.', (args, run) =>
    text(args, run, 0).slice(0, atLeast(count(args, run, 1, 1), 0)),
  ),
  RIGHT: define('text, [count]', 'The last characters of a text.', (args, run) => {
    const given = text(args, run, 0)
    return given.slice(Math.max(0, given.length - atLeast(count(args, run, 1, 1), 0)))
  }),
  MID: define('text, start, count', 'Characters from the middle of a text.', (args, run) => {
    const given = text(args, run, 0)
    const start = atLeast(count(args, run, 1), 1) - 1
    return given.slice(start, start + atLeast(count(args, run, 2), 0))
  }),
  LEN: ofText('How many characters a text has.', (given) => given.length),
  TRIM: ofText('A text without spaces at its ends and with single ones inside.', (given) =>
    given.replace(/ +/g, ' ').replace(/^ | $/g, ''),
  ),
  CLEAN: ofText('A text without line breaks and other control characters.', (given) => Array.from(given).filter(isPrintable).join('')),
  UPPER: ofText('A text in capitals.', (given) => given.toUpperCase()),
  LOWER: ofText('A text in small letters.', (given) => given.toLowerCase()),
  PROPER: ofText('A text with a capital at the start of each word.', toProper),
  SUBSTITUTE: define('text, old, new, [occurrence]', 'Puts a new text in place of an old one.', substitute),
  REPLACE: define('text, start, count, new', 'Puts a new text in place of some characters.', (args, run) => {
    const given = text(args, run, 0)
    const start = atLeast(count(args, run, 1), 1) - 1
    return joined(given.slice(0, start), text(args, run, 3), given.slice(start + atLeast(count(args, run, 2), 0)))
  }),
  REPT: define('text, times', 'A text repeated.', (args, run) => {
    const [given, times] = [text(args, run, 0), atLeast(count(args, run, 1), 0)]
    return given.length * times > 1_000_000 ? fail('#VALUE!') : given.repeat(times)
  }),
  FIND: define('wanted, text, [start]', 'The place of a text in another, capitals told apart.', (args, run) =>
    search(args, run, (wanted, given, from) => given.indexOf(wanted, from)),
  ),
  SEARCH: define('wanted, text, [start]', 'The place of a text in another; * and ? stand for any characters.', (args, run) =>
    search(args, run, wildcardSearch),
  ),
  EXACT: define(
    'text1, text2',
    'Whether two texts are the same, capitals told apart.',
    (args, run) => text(args, run, 0) === text(args, run, 1),
  ),
  CONCAT: define('text1, [text2], …', 'Joins texts and ranges.', (args, run) => joined(...texts(args, run))),
  CONCATENATE: define('text1, [text2], …', 'Joins texts.', (args, run) => joined(...texts(args, run))),
  TEXTJOIN: define('delimiter, skip blank, text1, …', 'Joins texts with something between them.', join),
  TEXTBEFORE: define('text, delimiter, [occurrence], [any case], [end counts], [if none]', 'The text before a delimiter.', (args, run) =>
    besideDelimiter(args, run, (given, at) => given.slice(0, at)),
  ),
  TEXTAFTER: define('text, delimiter, [occurrence], [any case], [end counts], [if none]', 'The text after a delimiter.', (args, run) =>
    besideDelimiter(args, run, (given, at, length) => given.slice(at + length)),
  ),
  TEXT: define('value, pattern', 'Writes a number or date by a pattern such as "0.00" or "d mmm yyyy".', (args, run) =>
    formatWithPattern(args[0]?.value(run) ?? '', text(args, run, 1)),
  ),
  VALUE: define('text', 'Reads a text such as "1,200.50" or "40%" as a number.', (args, run) => {
    const given = content(args, run, 0)
    if (given instanceof FormulaError) throw given
    return given === null ? 0 : readValue(given)
  }),
  CHAR: define('number', 'The character with a number.', (args, run) => {
    const code = count(args, run, 0)
    return code >= 1 && code <= 255 ? (WINDOWS[code - 128] ?? String.fromCharCode(code)) : fail('#VALUE!')
  }),
  CODE: ofText('The number of the first character.', (given) => {
    const [first = fail('#VALUE!')] = given
    const windows = WINDOWS.indexOf(first)
    return windows < 0 ? (first.codePointAt(0) ?? 0) : windows + 128
  }),
  REGEXMATCH: define('text, pattern', 'Whether a text matches a regular expression.', (args, run) =>
    compileRegex(text(args, run, 1), '').test(text(args, run, 0)),
  ),
  REGEXEXTRACT: define('text, pattern', 'The part that matches a regular expression, or its first group.', (args, run) => {
    const found = compileRegex(text(args, run, 1), '').exec(text(args, run, 0))
    return found ? (found[1] ?? found[0]) : fail('#N/A')
  }),
  REGEXREPLACE: define('text, pattern, new', 'Puts a new text in place of all that matches a regular expression.', (args, run) =>
    joined(text(args, run, 0).replace(compileRegex(text(args, run, 1), 'g'), text(args, run, 2))),
  ),
}
