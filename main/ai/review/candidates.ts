// The specifics in a model's text: everything that would be a claim if nothing backs it.
import type { FindingKind } from '../../../shared/ai/events.ts'
import { FIGURE, MONEY, MONTH, NOT_A_NAME, NUMBER_WORDS, SENTENCE_LEAD, STRUCTURAL_NOUNS, UNIT } from './words.ts'

export interface Candidate {
  index: number
  end: number
  kind: FindingKind
  reason: string
}

/** Code, tags, formulas, placeholders and citations assert nothing. Positions stay as they are. */
const SILENT = [/```[\s\S]*?```/g, /`[^`\n]*`/g, /<\/?[a-z][^<>]*>/gi, /^[ \t]*=.*$/gm, /\[[^\]\n]{0,80}\]/g]
const blank = (span: string) => '\0'.repeat(span.length)
export const maskNonAssertions = (text: string): string => SILENT.reduce((masked, form) => masked.replace(form, blank), text)

const DAY = '(?:mon|tues?|wed(?:nes)?|thu(?:rs)?|fri|sat(?:ur)?|sun)(?:day)?'
const TH = '(?:st|nd|rd|th)?'
const YEAR = '(?:,?\\s+\\d{4})?'
const COUNT = `(?:${[...NUMBER_WORDS.keys()].join('|')}|dozens?|hundreds?|thousands?)`

const PATTERNS: readonly [FindingKind, RegExp, string][] = [
  ...MONEY.map((form): [FindingKind, RegExp, string] => ['money', form, 'a monetary figure that is not in the brief']),
  ['percent', new RegExp(`${FIGURE}\\s?(?:%|per\\s?cent\\b)`, 'gi'), 'a percentage that is not in the brief'],
  ['date', new RegExp(`\\b${MONTH}\\s+\\d{1,2}${TH}\\b${YEAR}\\b`, 'gi'), 'a specific date that is not in the brief'],
  ['date', /\b\d{4}-\d{2}-\d{2}(?!\d)/g, 'a specific date that is not in the brief'],
  ['date', /\bQ[1-4](?:\s+(?:19|20)\d{2})?\b/g, 'a specific quarter that is not in the brief'],
  ['date', /\b(?:19|20)\d{2}\b/g, 'a specific year that is not in the brief'],
  ['date', new RegExp(`\\b\\d{1,2}${TH}\\s+${MONTH}\\b${YEAR}\\b`, 'gi'), 'a specific date that is not in the source material'],
  ['time', /\b\d{1,2}(?::\d{2})?\s?(?:am|pm|a\.m\.|p\.m\.)(?![a-z])/gi, 'a time that is not in the source material'],
  ['time', /\b(?:[01]?\d|2[0-3]):[0-5]\d\b(?!\s?[ap]\.?m)/gi, 'a time that is not in the source material'],
  [
    'time',
    /\b24\s?\/\s?7\b|\b24\s?(?:hours|hrs)\s+a\s+day\b|\ba?round[ -]the[ -]clock\b/gi,
    'opening hours that are not in the source material',
  ],
  ['time', new RegExp(`\\b${DAY}\\s*(?:to|through|thru|[-–—])\\s*${DAY}\\b`, 'gi'), 'days of the week that are not in the source material'],
  ['number', new RegExp(`${FIGURE}\\s?${UNIT}\\b`, 'gi'), 'a quantity that is not in the brief'],
  ['number', new RegExp(`\\b${COUNT}\\s+(?:[a-z-]*[a-rt-z]\\s+){0,2}[a-z-]+s\\b`, 'gi'), 'a count of something that is not in the brief'],
]
const QUOTE = /["“]([^"“”\n]{0,240})["”]/g
const NAME = /(?<![\p{L}\p{N}])\p{Lu}\p{Ll}+(?:[ \t]+\p{Lu}\p{Ll}+){1,3}(?![\p{L}\p{N}])/gu
const HEADING = /^[ \t]{0,3}#{1,6}[ \t].*$/gm
const SENTENCE_START = /(?:^|[.!?:;]["”')]?\s+|\n[ \t]*(?:[-*+>#]+[ \t]+|\d+[.)][ \t]+)?)$/

function countsNothing(kind: FindingKind, span: string): boolean {
  const words = span.toLowerCase().split(/\s+/)
  if (kind === 'number') return !/\d/.test(span) && words.some((word) => STRUCTURAL_NOUNS.has(word))
  return false
}

function names(masked: string): Candidate[] {
  const text = masked.replace(HEADING, blank)
  return [...text.matchAll(NAME)].flatMap(({ 0: run, index }) => {
    const words = run.split(/[ \t]+/)
    const first = () => (words[0] as string).toLowerCase()
    const opens = SENTENCE_START.test(text.slice(Math.max(0, index - 12), index))
    let start = index
    if (opens && words.length > 2 && SENTENCE_LEAD.has(first())) {
      words.shift()
      start = index + run.indexOf(words[0] as string, 1)
    }
    if (NOT_A_NAME.has(first()) || SENTENCE_LEAD.has(first())) return []
    return [
      {
        index: start,
        end: index + run.length,
        kind: 'name' as const,
        reason: 'a name that does not appear in the brief or the source material',
      },
    ]
  })
}

export function findCandidates(text: string): Candidate[] {
  const masked = maskNonAssertions(text)
  const found = PATTERNS.flatMap(([kind, form, reason]) =>
    [...masked.matchAll(form)]
      .filter(({ 0: span }) => !countsNothing(kind, span) && !(reason.startsWith('days') && !/day/i.test(span)))
      .map(({ 0: span, index }) => ({ index, end: index + span.length, kind, reason })),
  )
  const quotes = [...masked.matchAll(QUOTE)].flatMap(({ 1: inner = '', index }) => {
    const start = index + 1 + inner.length - inner.trimStart().length
    const quote = { index: start, end: start + inner.trim().length, kind: 'quote' as const }
    return inner.length < 12 ? [] : [{ ...quote, reason: 'a quotation that does not appear in the source material' }]
  })
  return [...found, ...quotes, ...names(masked)]
}
