// Finds invented specifics in a model's text, and puts placeholders in their place where we may change it.
import { FINDING_KINDS, type FindingKind, type GroundingFinding } from '../../../shared/ai/events.ts'
import { isObject } from '../../../shared/records/common.ts'
import { findCandidates } from './candidates.ts'
import { type IsSupplied, norm, readSupplied } from './supplied.ts'

const CONFIDENCE_ORDER = ['high', 'medium', 'low'] as const
const MOST_FINDINGS = 25
const PLACEHOLDER: Record<FindingKind, string> = {
  money: '[amount]',
  percent: '[percentage]',
  date: '[date]',
  time: '[time]',
  quote: '[quote]',
  number: '[number]',
  name: '[name]',
}

export interface Review {
  /** After repairs. */
  text: string
  repaired: GroundingFinding[]
  flagged: GroundingFinding[]
}

function confidenceOf(kind: FindingKind, span: string): GroundingFinding['confidence'] {
  if (kind === 'name') return 'medium'
  if (kind === 'number') return /\d/.test(span) ? 'medium' : 'low'
  return 'high'
}
const rank = ({ confidence }: GroundingFinding) => CONFIDENCE_ORDER.indexOf(confidence)
const endOf = ({ index, span }: GroundingFinding) => index + span.length

/** Drops what lies inside a longer finding that is at least as sure. */
function outermost(findings: GroundingFinding[]): GroundingFinding[] {
  const reach = CONFIDENCE_ORDER.map(() => ({ start: -1, end: -1 }))
  return [...findings]
    .sort((a, b) => a.index - b.index || endOf(b) - endOf(a))
    .filter((finding) => {
      const end = endOf(finding)
      const covered = reach
        .slice(0, rank(finding) + 1)
        .some((longest) => longest.end > end || (longest.end === end && longest.start < finding.index))
      const own = reach[rank(finding)]
      if (own && end > own.end) Object.assign(own, { start: finding.index, end })
      return !covered
    })
}

/** Every place, repeats included. */
function inventedPlaces(text: string, isSupplied: IsSupplied): GroundingFinding[] {
  const known = new Map<string, boolean>()
  const found = findCandidates(text).flatMap(({ index, end, kind, reason }) => {
    const span = text.slice(index, end)
    const key = `${kind} ${kind === 'time' ? span : norm(span)}`
    const supplied = known.get(key) ?? isSupplied(span, kind)
    known.set(key, supplied)
    return supplied || !span ? [] : [{ span, index, kind, confidence: confidenceOf(kind, span), reason }]
  })
  return outermost(found)
}

/** Each thing once, the surest first. */
function listFindings(places: GroundingFinding[]): GroundingFinding[] {
  const once = new Map<string, GroundingFinding>()
  for (const place of places) {
    const key = `${place.kind} ${norm(place.span)}`
    if (!once.has(key)) once.set(key, place)
  }
  return [...once.values()]
    .sort((a, b) => rank(a) - rank(b) || FINDING_KINDS.indexOf(a.kind) - FINDING_KINDS.indexOf(b.kind) || a.index - b.index)
    .slice(0, MOST_FINDINGS)
}

const joined = (supplied: string | readonly string[]) =>
  typeof supplied === 'string' ? supplied : supplied.filter((text) => text).join('\n')

export function checkInventedSpecifics(output: string, supplied: string | readonly string[]) {
  const flagged = output.trim() ? listFindings(inventedPlaces(output, readSupplied(joined(supplied)))) : []
  return { flagged, clean: flagged.length === 0 }
}

type Placeholder = (kind: FindingKind) => string
function reviewWith(text: string, isSupplied: IsSupplied, repair: boolean, placeholder: Placeholder): Review {
  const places = text.trim() ? inventedPlaces(text, isSupplied) : []
  const findings = listFindings(places)
  if (!repair) return { text, repaired: [], flagged: findings }
  let repairedText = text
  let untouched = text.length
  // From the end, so that the places before stay where they are.
  for (const place of places.filter(({ confidence }) => confidence === 'high').sort((a, b) => b.index - a.index)) {
    if (endOf(place) > untouched) continue
    repairedText = repairedText.slice(0, place.index) + placeholder(place.kind) + repairedText.slice(endOf(place))
    untouched = place.index
  }
  const isSure = ({ confidence }: GroundingFinding) => confidence === 'high'
  return { text: repairedText, repaired: findings.filter(isSure), flagged: findings.filter((finding) => !isSure(finding)) }
}

export const reviewProse = (
  text: string,
  supplied: string,
  repair: boolean,
  placeholder: Placeholder = (kind) => PLACEHOLDER[kind],
): Review => reviewWith(text, readSupplied(supplied), repair, placeholder)

/** Names, addresses and choices, not prose. */
const SKIPPED_KEYS = new Set([
  'id',
  'kind',
  'type',
  'color',
  'colour',
  'url',
  'href',
  'src',
  'tableid',
  'rowid',
  'widgetid',
  'doctype',
  'layout',
  'shape',
])

function findJson(text: string): { before: string; value: unknown; after: string } | null {
  const start = text.search(/[{[]/)
  const end = start < 0 ? -1 : text.lastIndexOf(text[start] === '{' ? '}' : ']')
  if (end < start || start < 0) return null
  try {
    return { before: text.slice(0, start), value: JSON.parse(text.slice(start, end + 1)), after: text.slice(end + 1) }
  } catch {
    return null
  }
}

/** For an answer that may hold JSON: its texts are reviewed one by one, and it stays JSON. */
export function reviewOutput(text: string, supplied: string, repair: boolean): Review {
  const isSupplied = readSupplied(supplied)
  const placeholder: Placeholder = (kind) => PLACEHOLDER[kind]
  const json = findJson(text)
  if (!json) return reviewWith(text, isSupplied, repair, placeholder)
  const repaired: GroundingFinding[] = []
  const flagged: GroundingFinding[] = []
  const walk = (value: unknown, key: string): unknown => {
    if (typeof value === 'string') {
      if (value.length < 3 || SKIPPED_KEYS.has(key.toLowerCase())) return value
      const review = reviewWith(value, isSupplied, repair, placeholder)
      repaired.push(...review.repaired)
      flagged.push(...review.flagged)
      return review.text
    }
    if (Array.isArray(value)) return value.map((entry) => walk(entry, key))
    if (!isObject(value)) return value
    return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, walk(entry, name)]))
  }
  const walked = walk(json.value, '')
  return { text: repaired.length ? json.before + JSON.stringify(walked) + json.after : text, repaired, flagged }
}
