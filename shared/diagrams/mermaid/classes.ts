// Reads Mermaid class diagrams: classes with their members, and relations.
import { clean } from '../body.ts'
import type { ArrowKind } from '../types.ts'
import { MermaidDiagram, type MermaidImport } from './diagram.ts'
import { addMemberLines, readRelation } from './entities.ts'
import { placeImportedDiagram } from './place.ts'
import { cleanMermaidLabel, ID_CHARS, singleSpaced } from './text.ts'

/**
 * Turns the lines of a class diagram into placed boxes and edges. A line is tried in a fixed
 * order: as part of the open member block, a class declaration, a relation, a single member, an
 * annotation, and at last as a warning. Classes come into being at their first mention, while
 * members are gathered apart and written into the boxes once the last line is read. Placement
 * follows that step, so it works on boxes that have already grown.
 */
const COLOR = '#7c3aed'
const CLASS_CHARS = `[${ID_CHARS}~\`.-]+`
const NAME = new RegExp(`^${CLASS_CHARS}$`)
const DECLARATION = new RegExp(`^class\\s+(${CLASS_CHARS})\\s*(?:\\[([^\\]]*)\\])?\\s*(\\{?)\\s*(\\}?)$`)
const MEMBER = new RegExp(`^(${CLASS_CHARS})\\s*:\\s*(.+)$`)
const ANNOTATION = new RegExp(`^(<<[^>]*>>)\\s+(${CLASS_CHARS})$`)
const IGNORED = /^(?:direction|note|link|click|callback|style|classDef|cssClass|namespace|title|accTitle|accDescr)\b/i

const STARTS: ReadonlyMap<string, ArrowKind> = new Map([
  ['<|', 'triangle'],
  ['*', 'diamond'],
  ['o', 'diamondOpen'],
  ['<', 'open'],
])
const ENDS: ReadonlyMap<string, ArrowKind> = new Map([
  ['|>', 'triangle'],
  ['*', 'diamond'],
  ['o', 'diamondOpen'],
  ['>', 'open'],
])

/** "List~int~" is the class List, shown as "List<int>". */
function readClassName(name: string): { id: string; label: string } {
  const bare = name.startsWith('`') && name.endsWith('`') ? name.slice(1, -1) : name
  const from = bare.indexOf('~')
  const to = bare.lastIndexOf('~')
  // A single tilde is part of the name. With nested generics the first and the last tilde count:
  // "List~List~int~~" gets the id "List" and the label "List<List~int~>".
  if (from < 0 || to === from) return { id: bare, label: bare }
  const plain = (text: string) => text.replaceAll('`', '')
  return {
    id: plain(bare.slice(0, from) + bare.slice(to + 1)),
    label: plain(`${bare.slice(0, from)}<${bare.slice(from + 1, to)}>${bare.slice(to + 1)}`),
  }
}

/** A class name with an optional cardinality in quotes after or before it. */
function readEnd(text: string, side: 'left' | 'right'): { name: string; count: string } | undefined {
  const found = side === 'left' ? /^(.*?)\s*"([^"]*)"$/.exec(text) : /^"([^"]*)"\s*(.*)$/.exec(text)
  const [name = '', count = ''] = found ? (side === 'left' ? [found[1], found[2]] : [found[2], found[1]]) : [text]
  // Anything that is not one bare name is refused, which sends a line such as "Animal : +run() --
  // fast" on from the relation attempt to the member attempt.
  return NAME.test(name) ? { name, count } : undefined
}

export function parseMermaidClassDiagram(lines: readonly string[], warnings: string[]): MermaidImport {
  const diagram = new MermaidDiagram(warnings)
  // Member lines by class id, held back because a later declaration with a label replaces the
  // whole label and would wipe out lines already appended.
  const members = new Map<string, string[]>()
  const ensure = (name: string): string => {
    const { id, label } = readClassName(name)
    // Variants such as "List~int~" and "List~string~" share one box, labelled by whichever came
    // first. The id is returned even when the diagram is full and holds no such box.
    if (!diagram.nodes.has(id)) diagram.addNode({ id, x: 0, y: 0, label, shape: 'uml-class', color: COLOR })
    return id
  }
  const addMember = (id: string, member: string) => {
    const list = members.get(id)
    if (list) list.push(member)
    else members.set(id, [member])
  }
  const annotate = (id: string, annotation: string) => {
    const node = diagram.nodes.get(id)
    if (node) node.label = `${annotation}\n${node.label}`
  }
  let open: string | undefined
  lines
    .slice(1)
    .map(singleSpaced)
    .forEach((line, i) => {
      const where = `line ${i + 2}`
      if (open !== undefined) {
        if (line === '}') open = undefined
        else if (line.startsWith('<<') && line.endsWith('>>')) annotate(open, line)
        else addMember(open, line)
        return
      }
      const declared = DECLARATION.exec(line)
      if (declared) {
        const id = ensure(declared[1] ?? '')
        const label = cleanMermaidLabel(declared[2] ?? '')
        const node = diagram.nodes.get(id)
        if (node && label) node.label = label
        // "class A {}" opens and closes on one line, so no block stays open.
        if (declared[3] && !declared[4]) open = id
        return
      }
      // Must come before the member pattern, whose class names may hold dashes: "A--B : uses"
      // would otherwise become a member of a class "A--B".
      if (addRelation(diagram, line, ensure)) return
      const member = MEMBER.exec(line)
      const annotation = ANNOTATION.exec(line)
      if (member) addMember(ensure(member[1] ?? ''), (member[2] ?? '').trim())
      else if (annotation) annotate(ensure(annotation[2] ?? ''), annotation[1] ?? '')
      else if (IGNORED.test(line) || line === '}') {
        diagram.warn(`${where}: "${line.split(/\s/)[0]}" is not supported in class diagrams and was ignored`)
      } else diagram.warn(`${where}: could not parse "${line}"`)
    })
  if (open !== undefined) diagram.warn(`class "${open}" member block was not closed with "}"`)
  for (const [id, list] of members) {
    const node = diagram.nodes.get(id)
    const isMethod = (member: string) => member.includes('(')
    if (node) addMemberLines(node, [...list.filter((member) => !isMethod(member)), ...list.filter(isMethod)])
  }
  return { nodes: placeImportedDiagram([...diagram.nodes.values()], diagram.edges, 'TB'), edges: diagram.edges, warnings }
}

function addRelation(diagram: MermaidDiagram, line: string, ensure: (name: string) => string): boolean {
  const relation = readRelation(line, STARTS, ENDS)
  const left = relation && readEnd(relation.left, 'left')
  const right = relation && readEnd(relation.right, 'right')
  if (!relation || !left || !right) return false
  const [source, target] = [ensure(left.name), ensure(right.name)]
  // The limit on shapes kept one end out. The line was still understood, so true prevents a "could
  // not parse" warning.
  if (!diagram.nodes.has(source) || !diagram.nodes.has(target)) return true
  diagram.addEdge(
    clean({
      source,
      target,
      label: [left.count, relation.label, right.count].filter(Boolean).join(' ') || undefined,
      startArrow: relation.start ?? 'none',
      endArrow: relation.end ?? 'none',
      dash: relation.dashed ? ('dashed' as const) : undefined,
      style: relation.dashed ? ('dashed' as const) : ('solid' as const),
    }),
  )
  return true
}
