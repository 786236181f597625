// Puts the palette's list together: commands of the open editor, desks and rooms by name, our own commands, then what the search found.
import type { Node } from '../../../../shared/records/node.ts'
import type { SearchHit } from '../../../../shared/records/searchHit.ts'
import { type EntityKind, type EntityRef, entityRefForItem } from '../../lib/catalogue/entityVisual.ts'
import { closeCommandPalette, type PaletteRow } from '../../lib/services/commandPalette.ts'
import {
  canOpenHit,
  openSearchHit,
  PLACE_ICONS,
  placeName,
  searchHitIcon,
  searchHitKindLabel,
  searchHitTone,
} from '../../lib/services/searchHits.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { addressRows } from './addressRows.ts'
import { type Command, deskCommands, generalCommands } from './commands.ts'
import { findMistyped, foldText, type Query, readQuery, scoreName } from './match.ts'

export interface PaletteSources {
  query: string
  places: NodeIndex
  /** Widgets on each desk whose title another desk has too. */
  counts: Readonly<Record<string, number>>
  scope: string
  editorCommands: readonly PaletteRow[]
  companions: readonly Command[]
  hasDesk: boolean
  hits: readonly SearchHit[]
}

const MOST_PLACES = 20
const MOST_COMMANDS = 20
const RECENT = 5

interface Place {
  node: Node
  name: string
}
export interface NodeIndex {
  places: readonly Place[]
  parents: ReadonlyMap<string, Node>
  /** Ids of desks that share their title with another one. */
  twins: readonly string[]
}

export function indexNodes(nodes: readonly Node[]): NodeIndex {
  const parents = new Map<string, Node>()
  const places: Place[] = []
  const byTitle = new Map<string, string[]>()
  for (const node of nodes) {
    if (node.archived || (node.kind !== 'task' && node.kind !== 'folder')) continue
    parents.set(node.id, node)
    places.push({ node, name: foldText(node.title) })
    const title = node.title.trim().toLowerCase()
    if (node.kind !== 'task' || !title) continue
    const same = byTitle.get(title)
    if (same) same.push(node.id)
    else byTitle.set(title, [node.id])
  }
  return { places, parents, twins: [...byTitle.values()].filter((ids) => ids.length > 1).flat() }
}

/** The best first; of equals the one changed last. */
function bestPlaces({ places }: NodeIndex, query: Query): Node[] {
  const found: { node: Node; score: number }[] = []
  for (const { node, name } of places) {
    const score = scoreName(name, query)
    if (score) found.push({ node, score })
  }
  return found
    .sort((a, b) => b.score - a.score || b.node.updatedAt - a.node.updatedAt)
    .slice(0, MOST_PLACES)
    .map(({ node }) => node)
}

function recentDesks({ places, parents }: NodeIndex): Node[] {
  const newest: Node[] = []
  for (const { node } of places) {
    const isDesk = node.kind === 'task' && parents.get(node.parentId ?? '')?.kind !== 'task'
    if (!isDesk || node.status === 'done' || node.updatedAt <= (newest[RECENT - 1]?.updatedAt ?? -1)) continue
    newest.push(node)
    newest.sort((a, b) => b.updatedAt - a.updatedAt).splice(RECENT)
  }
  return newest
}

const PLACE_TONES = { Room: 'teal', Plan: 'violet', Desk: 'sky', Task: 'emerald' } as const

function placeRow(node: Node, { parents }: NodeIndex, counts: PaletteSources['counts']): PaletteRow {
  const isRoom = node.kind === 'folder'
  const parent = parents.get(node.parentId ?? '')
  const kind = placeName(node, parent)
  const where = parent?.title ? `${kind} in ${parent.title}` : kind
  const count = counts[node.id]
  const type = isRoom ? 'folder' : 'task'
  return {
    id: `hit:${type}:${node.id}`,
    label: node.title || (isRoom ? 'Untitled room' : 'Untitled desk'),
    hint: count === undefined ? where : `${where} · ${count} work ${count === 1 ? 'widget' : 'widgets'}`,
    icon: PLACE_ICONS[kind],
    tone: PLACE_TONES[kind],
    run: () => {
      closeCommandPalette()
      openSearchHit({ type, id: node.id })
    },
  }
}

function hitRow(hit: SearchHit, { parents }: NodeIndex): PaletteRow {
  const desk = hit.taskId && parents.get(hit.taskId)?.title
  const entity = entityRefForItem({ kind: hit.type, widgetKind: hit.widgetKind, docType: hit.docType })
  return {
    id: `hit:${hit.type}:${hit.id}`,
    label: hit.title || 'Untitled',
    hint: [searchHitKindLabel(hit), desk, hit.snippet !== hit.title && hit.snippet].filter(Boolean).join(' · '),
    icon: (hit.widgetKind && findWidgetKind(hit.widgetKind)?.icon) || searchHitIcon(hit),
    tone: (hit.widgetKind && findWidgetKind(hit.widgetKind)?.tone) || searchHitTone(hit),
    ...(entity && { entity }),
    run: () => {
      closeCommandPalette()
      openSearchHit(hit)
    },
  }
}

const folded = new WeakMap<PaletteRow, readonly [label: string, all: string]>()
function namesOf(row: PaletteRow & { words?: string }) {
  let names = folded.get(row)
  if (!names) {
    const label = foldText(row.label)
    names = [label, `${label} ${foldText(`${row.hint} ${row.words ?? ''}`)}`]
    folded.set(row, names)
  }
  return names
}
/** False for what was found in other ways than by its name. An address is meant as it is typed. */
export const fitsWords = (row: PaletteRow, words: string): boolean =>
  row.id.startsWith('web:') || scoreName(namesOf(row)[1], readQuery(words)) > 0

function bestCommands<T extends PaletteRow>(commands: readonly T[], query: Query): T[] {
  return commands
    .map((row) => {
      const [label, all] = namesOf(row)
      // The sidebar calls OmbrixChat "Chat".
      const score = Math.max(scoreName(label, query), scoreName(label.replace(/^ombrix(?=\w)/, ''), query))
      // Nobody means a piece from the middle of a word that isn't even shown.
      return { row, score: score || (scoreName(all, query) > 1 ? 0.5 : 0) }
    })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ row }) => row)
}

/** Commands and places whose name fits but for a slip of the finger. */
function nearlyNamed(commands: readonly PaletteRow[], { places }: NodeIndex, query: Query, rowOf: (node: Node) => PaletteRow) {
  const names = [...commands.map((command) => namesOf(command)[1]), ...places.map(({ name }) => name)]
  return findMistyped(names, query)
    .slice(0, MOST_PLACES)
    .flatMap((at) => {
      const node = places[at - commands.length]?.node
      return commands[at] ?? (node ? rowOf(node) : [])
    })
}

export function buildPaletteRows(sources: PaletteSources): PaletteRow[] {
  const { places, counts, editorCommands, companions, hasDesk, hits } = sources
  const query = readQuery(sources.query)
  const own = [...companions, ...generalCommands(), ...(hasDesk ? deskCommands() : [])]
  const rows: PaletteRow[] = []
  const rowOfPlace = (node: Node) => placeRow(node, places, counts)
  if (!query.words.length) {
    // Enter alone begins a thought: never a command that changes the open document.
    rows.push(...own.filter((row) => row.usual), ...recentDesks(places).map(rowOfPlace), ...editorCommands)
  } else {
    const commands = bestCommands(own, query)
    // A command that is named outright stands above desks which only have the word in their title.
    const isNamed = (row: PaletteRow) => scoreName(namesOf(row)[0], query) >= 4
    rows.push(
      ...addressRows(sources.query, hasDesk),
      ...bestCommands(editorCommands, query),
      ...commands.filter(isNamed).slice(0, 3),
      ...bestPlaces(places, query).map(rowOfPlace),
      ...commands.slice(0, MOST_COMMANDS),
      ...hits.filter(canOpenHit).map((hit) => hitRow(hit, places)),
    )
    if (!rows.length) rows.push(...nearlyNamed([...editorCommands, ...own], places, query, rowOfPlace))
  }
  const seen = new Set<string>()
  return rows.filter(({ id }) => !seen.has(id) && seen.add(id))
}

const ENTITY_KINDS: ReadonlySet<string> = new Set<EntityKind>(['app', 'tool', 'widget', 'connected', 'place', 'product', 'action'])

/** The picture of a row: its own, or the one that its id names. */
export function entityOfRow({ id, entity }: PaletteRow): EntityRef | null {
  if (entity) return entity
  const [kind = '', name = ''] = id.split(/:(.*)/s)
  return name && ENTITY_KINDS.has(kind) ? { kind: kind as EntityKind, id: name } : null
}
