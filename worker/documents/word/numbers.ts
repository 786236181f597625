// The numbers of lists. The converter begins each at 1: after a paragraph between two items, and where the file says that one goes on.
import { writtenNumber } from '../numberings.ts'
import { all, childOf, childrenOf, type OfficeParts, type Xml } from '../package.ts'

const valOf = (holder: Xml | undefined, name: string) => childOf(holder, name)?.attribs['w:val']

/** A damaged file may name any level. */
const DEEPEST = 8

interface Level {
  isCounted: boolean
  start: number
  /** "%1.%2" */
  text: string
  /** Also the levels above are told in figures. */
  isLegal: boolean
  format: string
  /** Paragraphs of this style stand at this level. */
  style: string | undefined
}
interface Numbering {
  /** Lists of one kind count on together. */
  kind: string
  levels: ReadonlyMap<number, Level>
  restarts: ReadonlyMap<number, number>
}

function readNumberings(root: Xml | undefined): ReadonlyMap<string, Numbering> {
  const parts = childrenOf(root)
  const kinds = parts.filter(({ name }) => name === 'w:abstractNum')
  const found = new Map<string, Numbering>()
  for (const one of parts.filter(({ name }) => name === 'w:num')) {
    const named = kinds.find(({ attribs }) => attribs['w:abstractNumId'] === valOf(one, 'w:abstractNumId'))
    const link = valOf(named, 'w:numStyleLink')
    const kind = (link && kinds.find((other) => valOf(other, 'w:styleLink') === link)) || named
    const changes = childrenOf(one).filter(({ name }) => name === 'w:lvlOverride')
    const written = [...childrenOf(kind), ...changes.flatMap(childrenOf)].filter(({ name }) => name === 'w:lvl')
    const levels = written.map((level): [number, Level] => {
      const format = valOf(level, 'w:numFmt') ?? 'decimal'
      const start = Number(valOf(level, 'w:start') ?? 1)
      return [
        Number(level.attribs['w:ilvl']),
        {
          isCounted: !/^(?:bullet|none)$/.test(format),
          start,
          text: valOf(level, 'w:lvlText') ?? '',
          isLegal: !!childOf(level, 'w:isLgl'),
          format,
          style: valOf(level, 'w:pStyle'),
        },
      ]
    })
    const restarts = changes
      .filter((change) => valOf(change, 'w:startOverride') !== undefined)
      .map((change): [number, number] => [Number(change.attribs['w:ilvl']), Number(valOf(change, 'w:startOverride'))])
    found.set(one.attribs['w:numId'] ?? '', {
      kind: kind?.attribs['w:abstractNumId'] ?? '',
      levels: new Map(levels),
      restarts: new Map(restarts),
    })
  }
  return found
}

export interface ListNumbers {
  /** Of the items that the converter would count otherwise. */
  items: ReadonlyMap<Xml, number>
  /** All items, also of lists without numbers. */
  listed: ReadonlySet<Xml>
  /** What stands before the words of numbered headings and clauses, such as "2.1"; empty for paragraphs that only seem to be items. */
  labels: ReadonlyMap<Xml, string>
}

interface ParagraphStyles {
  nameOf(id: string | undefined): string
  chain(id: string | undefined): readonly Xml[]
}

export function listNumbers(parts: OfficeParts, root: Xml | undefined, styles: ParagraphStyles): ListNumbers {
  const numberings = readNumberings(parts.root('word/numbering.xml'))
  const items = new Map<Xml, number>()
  const listed = new Set<Xml>()
  const labels = new Map<Xml, string>()
  const counts = new Map<string, number[]>()
  const begun = new Set<string>()
  const paragraphs = all(root, 'w:p').map((paragraph) => ({ paragraph, ...placeOf(paragraph, numberings, styles) }))
  const outlines = new Set(
    paragraphs.flatMap(({ numbering, depth, isHeading }) => (numbering && !isHeading && isClause(numbering, depth) ? numbering.kind : [])),
  )
  /** What the converter counts: it begins anew behind each paragraph that is no item. */
  let run: number[] = []
  let before: Xml | null = null
  for (const { paragraph, id, numbering, depth, name, isHeading } of paragraphs) {
    const isNext = before !== null && before === previousOf(paragraph)
    if (!isNext) run = []
    const isContinued = /^list continue/i.test(name)
    before = numbering || isContinued ? paragraph : null
    if (!numbering) continue
    const count = counts.get(numbering.kind) ?? []
    counts.set(numbering.kind, count)
    const level = numbering.levels.get(depth)
    const restart = begun.has(`${id} ${depth}`) ? undefined : numbering.restarts.get(depth)
    begun.add(`${id} ${depth}`)
    const number = restart ?? (count[depth] ?? (level?.start ?? 1) - 1) + 1
    count[depth] = number
    count.length = depth + 1
    // Words at most, such as "Note:": in a list here it would get a number.
    const isUncounted = level?.format === 'none'
    const label = isHeading || isUncounted || outlines.has(numbering.kind) ? labelOf(numbering, depth, count) : ''
    if (label || isUncounted) labels.set(paragraph, label)
    if (isHeading || label || isUncounted) {
      before = null
      continue
    }
    listed.add(paragraph)
    const expected = (run[depth] ?? 0) + 1
    run.length = depth
    if (!level?.isCounted) continue
    run[depth] = number
    if (number !== expected) items.set(paragraph, number)
  }
  return { items, listed, labels }
}

/** Of which list a paragraph is, and how deep it stands there. */
function placeOf(paragraph: Xml, numberings: ReadonlyMap<string, Numbering>, styles: ParagraphStyles) {
  const properties = childOf(paragraph, 'w:pPr')
  const style = valOf(properties, 'w:pStyle')
  const name = styles.nameOf(style)
  const said = [properties, ...styles.chain(style).map((one) => childOf(one, 'w:pPr'))].map((one) => childOf(one, 'w:numPr'))
  const id = said.map((one) => valOf(one, 'w:numId')).find((value) => value !== undefined) ?? ''
  const numbering = numberings.get(id)
  const named = [...(numbering?.levels ?? [])].find(([, level]) => style && level.style === style)?.[0]
  const given = Number(said.map((one) => valOf(one, 'w:ilvl')).find((value) => value !== undefined) ?? named ?? 0)
  const depth = given > 0 ? Math.min(DEEPEST, Math.trunc(given)) : 0
  return { id, numbering, depth, name, isHeading: /^heading [1-6]$/i.test(name) }
}

const previousOf = (node: Xml): unknown => {
  let before = node.prev
  while (before && !('attribs' in before)) before = before.prev
  return before
}

/** People refer to "2.1" and "§ 3", and no list here counts so. */
function isClause({ levels }: Numbering, depth: number): boolean {
  const level = levels.get(depth)
  return level?.isCounted === true && /%\d.*%\d|[\p{L}§]/u.test(level.text)
}

function labelOf({ levels }: Numbering, depth: number, count: readonly number[]): string {
  const own = levels.get(depth)
  if (!own || own.format === 'bullet') return ''
  const parts = own.text.split(/%(\d)/).map((part, at) => {
    if (at % 2 === 0) return part
    const level = Number(part) - 1
    const format = levels.get(level)?.format ?? 'decimal'
    return writtenNumber(count[level] ?? 1, own.isLegal && !/^decimal/.test(format) ? 'decimal' : format)
  })
  return parts.every((part, at) => part || at % 2 === 0) ? parts.join('').trim() : ''
}
