// Reads Mermaid ER diagrams: entities with their attributes, and relationships.
import { clean } from '../body.ts'
import type { ArrowKind, MapNode } from '../types.ts'
import { MermaidDiagram, type MermaidImport } from './diagram.ts'
import { addMemberLines, readRelation } from './entities.ts'
import { placeImportedDiagram } from './place.ts'
import { cleanMermaidLabel, ID_CHARS, singleSpaced } from './text.ts'

/**
 * Turns the lines of an ER diagram into placed entity boxes and edges. While an attribute block is
 * open, each line is read as an attribute or as the closing brace; outside a block a line is tried
 * as a block opening, then a relationship, then a lone entity name. Entities are made at first
 * mention, and their attributes are kept by id until the end, when they are written into the
 * labels before placement.
 */
const COLOR = '#0f766e'
const NAME = new RegExp(`^[${ID_CHARS}-]+$`)
const BLOCK = new RegExp(`^([${ID_CHARS}-]+|"[^"]*")\\s*(?:\\[([^\\]]*)\\])?\\s*\\{\\s*(\\}?)$`)
const TYPE = new RegExp(`^[${ID_CHARS}()[\\],-]+$`)
const FIELD = new RegExp(`^[${ID_CHARS}*-]+$`)
const KEYS = /^(?:PK|FK|UK)(?: ?, ?(?:PK|FK|UK))*$/

/**
 * These markers stand left of the connector and `ENDS` holds their mirror images: "A ||--o{ B"
 * gives `crowOne` at A and `crowZeroOrMany` at B.
 */
const STARTS: ReadonlyMap<string, ArrowKind> = new Map([
  ['||', 'crowOne'],
  ['|o', 'crowZeroOrOne'],
  ['o|', 'crowZeroOrOne'],
  ['}o', 'crowZeroOrMany'],
  ['}|', 'crowOneOrMany'],
])
const ENDS: ReadonlyMap<string, ArrowKind> = new Map([
  ['||', 'crowOne'],
  ['o|', 'crowZeroOrOne'],
  ['|o', 'crowZeroOrOne'],
  ['o{', 'crowZeroOrMany'],
  ['|{', 'crowOneOrMany'],
])

/**
 * The length check keeps a lone quote mark from counting as both the opening and the closing one.
 */
const unquote = (name: string) => (name.length > 1 && name.startsWith('"') && name.endsWith('"') ? name.slice(1, -1) : name)
const isName = (name: string) => NAME.test(name) || /^"[^"]+"$/.test(name)

export function parseMermaidEr(lines: readonly string[], warnings: string[]): MermaidImport {
  const diagram = new MermaidDiagram(warnings)
  // Held back until the last line, because `ensure` can still replace a whole label, which would
  // drop attributes already in it.
  const members = new Map<string, string[]>()
  const ensure = (name: string, label?: string): string => {
    const id = unquote(name)
    const known = diagram.nodes.get(id)
    if (!known) diagram.addNode({ id, x: 0, y: 0, label: label || id, shape: 'erd-entity', color: COLOR })
    else if (label) known.label = label
    return id
  }
  let open: string | undefined
  lines
    .slice(1)
    .map(singleSpaced)
    .forEach((line, i) => {
      const where = `line ${i + 2}`
      if (open !== undefined) {
        if (line === '}') open = undefined
        else {
          const member = readAttribute(line)
          if (member) members.set(open, [...(members.get(open) ?? []), member])
          else diagram.warn(`${where}: could not parse attribute "${line}"`)
        }
        return
      }
      const block = BLOCK.exec(line)
      if (block) {
        const id = ensure(block[1] ?? '', cleanMermaidLabel(block[2] ?? ''))
        if (!block[3]) open = id
        return
      }
      const relation = readRelation(line, STARTS, ENDS)
      if (relation && isName(relation.left) && isName(relation.right)) {
        const [source, target] = [ensure(relation.left), ensure(relation.right)]
        // Only a warning: the edge is still drawn, with "none" at the end that lacks a marker.
        if (!relation.start || !relation.end) diagram.warn(`${where}: relationship without cardinality markers`)
        if (!diagram.nodes.has(source) || !diagram.nodes.has(target)) return
        diagram.addEdge(
          clean({
            source,
            target,
            label: relation.label || undefined,
            startArrow: relation.start ?? 'none',
            endArrow: relation.end ?? 'none',
            dash: relation.dashed ? ('dashed' as const) : undefined,
            style: relation.dashed ? ('dashed' as const) : ('solid' as const),
          }),
        )
      } else if (isName(line)) ensure(line)
      else if (!/^(?:direction|title|accTitle|accDescr)\b/i.test(line)) diagram.warn(`${where}: could not parse "${line}"`)
    })
  if (open !== undefined) diagram.warn(`entity "${open}" attribute block was not closed with "}"`)
  for (const [id, list] of members) addMemberLines(diagram.nodes.get(id) as MapNode, list)
  return { nodes: placeImportedDiagram([...diagram.nodes.values()], diagram.edges, 'TB'), edges: diagram.edges, warnings }
}

/** "string name PK" is shown as "PK name: string". */
function readAttribute(line: string): string | undefined {
  const quote = line.indexOf('"')
  // A quoted comment may close the line and is left out of the box. A quote that is not closed, or
  // text after the closing one, makes the line unreadable.
  if (quote >= 0 && line.indexOf('"', quote + 1) !== line.length - 1) return undefined
  // Splitting at one space relies on `singleSpaced` having run. "string id PK,FK" gives the type
  // "string", the name "id" and the keys "PK,FK", shown as "PK, FK id: string".
  const [type = '', name = '', ...rest] = (quote < 0 ? line : line.slice(0, quote)).trim().split(' ')
  const keys = rest.join(' ')
  if (!TYPE.test(type) || !FIELD.test(name) || (keys && !KEYS.test(keys))) return undefined
  const marks = keys ? `${keys.split(/ ?, ?/).join(', ')} ` : ''
  return `${marks}${name}: ${type}`
}
