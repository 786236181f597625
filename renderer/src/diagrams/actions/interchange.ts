// Diagrams on their way to and from other places: the clipboard, files of other programs, pictures.
import { isObj, normalizeBody, starterMapBody } from '../../../../shared/diagrams/body.ts'
import { type DiagramPayload, diagramClipboardRepresentations } from '../../../../shared/diagrams/clipboard.ts'
import { writeDrawioFile } from '../../../../shared/diagrams/drawio/exportDrawio.ts'
import { MOST_DRAWIO_BYTES, parseDrawioFile } from '../../../../shared/diagrams/drawio/importDrawio.ts'
import { diagramToMermaid } from '../../../../shared/diagrams/mermaid/exportMermaid.ts'
import { parseMermaid } from '../../../../shared/diagrams/mermaid/parseMermaid.ts'
import {
  addDiagramPage,
  createDiagramShape,
  diagramPageBody,
  diagramPageList,
  replaceDiagramPage,
} from '../../../../shared/diagrams/pages.ts'
import {
  BASE_LAYER_ID,
  DIAGRAM_LIMITS,
  type MapBody,
  type MapGraph,
  type MapLayer,
  type MapNode,
  type MapPoint,
} from '../../../../shared/diagrams/types.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { BROUGHT_BACK } from '../../lib/documents/imported.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { type ClipboardInput, offerOf } from '../../lib/pastePayload/clipboardForms.ts'
import { pictureInFile } from '../../lib/pastePayload/drawMarkup.ts'
import { pasteOffer } from '../../lib/pastePayload/insertOffer.ts'
import { DIAGRAM_TYPE } from '../../lib/pastePayload/ownTypes.ts'
import { readSystemClipboard } from '../../lib/pastePayload/systemClipboard.ts'
import { asRead } from '../data/asRead.ts'
import type { DiagramSession } from '../editor/session.ts'
import { boundsOfNodes, NOTHING, selectionSubset } from '../graph/graph.ts'
import { chooseFiles, downloadBlob, fileNameOf, fitPicture, measureImage } from './files.ts'
import { diagramTarget } from './insertShapes.ts'
import { withPageName } from './pages.ts'
import { addNodes, addShape, deleteSelection, fitSoon, insertGraph, insertionCorner, pasteSubset, setNode } from './shapes.ts'

/** What this window copied last: the menu command cannot read the private form from the clipboard. */
let lastCopy: { text: string; payload: DiagramPayload } | null = null
/** Each paste of the same thing lies a little further. */
let pastes = 0
const STEP = 24

const utf8Base64 = (text: string): string => {
  let bytes = ''
  for (const byte of new TextEncoder().encode(text)) bytes += String.fromCharCode(byte)
  return btoa(bytes)
}

export function copySelection(session: DiagramSession, data: DataTransfer, cut: boolean): boolean {
  const { nodes, edges } = selectionSubset(session.page, session.state.selection)
  if (!nodes.length) {
    if (session.state.selection.edges.size) session.tell('Select a shape first.')
    return false
  }
  const payload: DiagramPayload = { kind: 'diagram', nodes, edges }
  let text = ''
  for (const { kind, value } of diagramClipboardRepresentations(payload)) {
    if (kind === 'native') data.setData(DIAGRAM_TYPE, JSON.stringify(value))
    else if (kind === 'text') text = value
    else {
      const { svg, width, height } = value
      data.setData('text/html', `<img src="data:image/svg+xml;base64,${utf8Base64(svg)}" width="${width}" height="${height}" alt="">`)
    }
  }
  data.setData('text/plain', text)
  lastCopy = { text, payload }
  pastes = 0
  if (cut) deleteSelection(session)
  return true
}

/** Shapes and lines that came from outside, read as every diagram is. */
function readSubset(text: string): MapGraph | null {
  const value = parseJson(text)
  if (!isObj(value) || !Array.isArray(value.nodes) || !Array.isArray(value.edges)) return null
  const { nodes, edges } = normalizeBody(value)
  return nodes.length ? { nodes, edges } : null
}

const MERMAID = /^\s*(?:(?:flowchart|graph)\s+(?:TD|TB|LR|RL|BT)\b|(?:erDiagram|classDiagram)\b)/m
const PICTURE_ADDRESS = /^https?:\/\/\S+\.(?:png|jpe?g|gif|webp|svg)(?:\?\S*)?$/i
const MOST_LINES = 50
const LINE_GAP = 64

/** Copies keep their places, which may lie far from what is seen, above all in another diagram. */
function showPasted({ camera, page, state }: DiagramSession): void {
  const box = boundsOfNodes(page.nodes.filter(({ id }) => state.selection.nodes.has(id)))
  const { x, y, w, h } = camera.seen
  if (box.x > x + w || box.x + box.w < x || box.y > y + h || box.y + box.h < y) camera.reveal(box)
}

export interface PasteInput {
  own?: string
  text: string
  files: readonly File[]
  /** All of it, for what comes from another editor or as a table. */
  input?: ClipboardInput
}

export async function paste(session: DiagramSession, { own = '', text, files, input }: PasteInput): Promise<void> {
  if (session.readOnly) return
  const subset = readSubset(own) ?? (lastCopy && lastCopy.text === text && !files.length ? lastCopy.payload : readSubset(text))
  if (subset) {
    pastes += STEP
    pasteSubset(session, subset, { x: pastes, y: pastes })
    return showPasted(session)
  }
  if (input && (Object.values(input.own ?? {}).some(Boolean) || /<table[\s>]/i.test(input.html))) {
    await pasteOffer(offerOf(input), diagramTarget(session))
    return showPasted(session)
  }
  const pictures = files.filter(({ type }) => type.startsWith('image/'))
  if (pictures.length) return addImageFiles(session, pictures)
  if (!text.trim()) return
  if (MERMAID.test(text)) {
    const warnings = importMermaid(session, text, 'add')
    return session.tell(warnings[0] ?? null)
  }
  if (PICTURE_ADDRESS.test(text.trim())) return addImageUrl(session, text.trim())
  const lines = text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean)
    .slice(0, MOST_LINES)
  const shape = lines.length > 1 ? 'process' : 'note'
  const { x, y } = insertionCorner(session, { w: 0, h: 0 })
  addNodes(
    session,
    lines.map((label, at) => createDiagramShape(shape, x, y + at * LINE_GAP, { label })),
  )
}

/** For the menu, which has no clipboard event to read from. */
export async function pasteFromClipboard(session: DiagramSession): Promise<void> {
  const onPage = session.notePage()
  const input = await readSystemClipboard()
  const { own = {}, text, pictures: files } = input
  if (onPage()) await paste(session, { text, files, input, ...(own.diagram && { own: own.diagram }) })
  session.focus()
}

const MOST_PICTURES = 10
const MOST_BYTES = 2_500_000
const LARGEST_SIDE = 320

export async function addImageFiles(session: DiagramSession, files: readonly File[], point?: MapPoint): Promise<void> {
  const onPage = session.notePage()
  const from = point ?? insertionCorner(session, { w: 0, h: 0 })
  const made: MapNode[] = []
  for (const [at, file] of files
    .filter(({ type }) => type.startsWith('image/'))
    .slice(0, MOST_PICTURES)
    .entries()) {
    if (file.size > MOST_BYTES) {
      showNotice({ text: `${file.name} is larger than 2.5 MB. Use a smaller image, or a link to it.`, icon: 'warning' }, 8000)
      continue
    }
    const picture = await pictureInFile(file)
    const image = picture && (await fitPicture(picture))
    if (!image) {
      showNotice({ text: `${file.name} could not be read as a picture.`, icon: 'warning' }, 8000)
      continue
    }
    const { w, h } = await measureImage(image)
    const scale = Math.min(1, LARGEST_SIDE / Math.max(w, h))
    const size = { width: Math.round(w * scale), height: Math.round(h * scale) }
    made.push(createDiagramShape('image', Math.round(from.x + STEP * at), Math.round(from.y + STEP * at), { image, label: '', ...size }))
  }
  if (made.length && onPage()) addNodes(session, made)
}

/** The core fetches it: the page may not show pictures of the web. */
export async function addImageUrl(session: DiagramSession, url: string): Promise<void> {
  const onPage = session.notePage()
  const answer = /^data:/i.test(url) ? { ok: true as const, dataUrl: url } : await api.design.fetchImage({ url }).catch(() => null)
  const image = answer?.ok ? await fitPicture(answer.dataUrl) : null
  if (!image) return session.tell((answer && !answer.ok && answer.error) || 'That picture could not be read.')
  const { w, h } = await measureImage(image)
  const scale = Math.min(1, LARGEST_SIDE / Math.max(w, h))
  if (onPage()) addShape(session, 'image', { fields: { image, label: '', width: Math.round(w * scale), height: Math.round(h * scale) } })
}

/** New pictures, or another one for a shape that has one. */
export async function pickImage(session: DiagramSession, nodeId?: string): Promise<void> {
  const files = await chooseFiles('image/*', nodeId === undefined)
  const [first] = files
  if (nodeId === undefined) return addImageFiles(session, files)
  if (!first) return
  if (first.size > MOST_BYTES) return session.tell('Images up to 2.5 MB can be stored in a diagram.')
  const picture = await pictureInFile(first)
  const image = picture && (await fitPicture(picture))
  if (image) setNode(session, nodeId, { image })
  else session.tell(`${first.name} could not be read as a picture.`)
}

export function importMermaid(session: DiagramSession, text: string, mode: 'add' | 'replace'): string[] {
  const { nodes, edges, warnings } = parseMermaid(text)
  if (!nodes.length) return warnings.length ? warnings : ['No diagram found in that Mermaid text.']
  insertGraph(session, { nodes, edges }, mode)
  return warnings
}

interface ImportedPage extends MapGraph {
  name?: string
  layers?: MapLayer[]
}

const BASE: MapLayer = { id: BASE_LAYER_ID, name: 'Base', visible: true, locked: false }
const withBase = (layers: readonly MapLayer[]): MapLayer[] =>
  layers.length && !layers.some(({ id }) => id === BASE_LAYER_ID) ? [BASE, ...layers] : [...layers]

/** As a new diagram is made: one shape that nobody has touched. */
function isUntouched({ nodes, edges }: MapGraph): boolean {
  const [only, ...others] = nodes
  const [start] = starterMapBody().nodes
  return !edges.length && !others.length && (!only || (only.shape === start?.shape && only.label === start.label))
}

/** The first page fills an empty one; all others are added at the end. The first of them is shown. */
function addImportedPages(session: DiagramSession, pages: readonly ImportedPage[]): string[] {
  const { page: current } = session.state
  const isEmpty = isUntouched(session.page)
  const shown = isEmpty ? current : diagramPageList(session.state.body).length
  let cut = 0
  session.updateBody(
    (before) => {
      let body = before
      for (const [at, { name, nodes, edges, layers = [] }] of pages.entries()) {
        if (at === 0 && isEmpty) {
          const all = [...(session.page.layers ?? []), ...layers]
          body = replaceDiagramPage(body, current, { nodes, edges, ...(all.length && { layers: withBase(all) }) })
          if (name) body = withPageName(body, current, name)
          continue
        }
        const content = { nodes, edges, ...(layers.length && { layers: withBase(layers) }) }
        const added = addDiagramPage(body, name || `Imported ${at + 1}`, undefined, content)
        if (added) body = added.body
        else cut += 1
      }
      return normalizeBody(body)
    },
    undefined,
    { selection: NOTHING },
  )
  session.gotoPage(Math.min(shown, diagramPageList(session.state.body).length - 1))
  fitSoon(session)
  return cut ? [`A diagram can have ${DIAGRAM_LIMITS.pages + 1} pages: ${cut} were left out`] : []
}

export function importDrawio(session: DiagramSession, text: string): string[] {
  const { pages, warnings } = parseDrawioFile(text)
  if (!pages.length) return warnings.length ? warnings : ['No pages found in that draw.io file.']
  return [...warnings, ...addImportedPages(session, pages)]
}

/** Puts the whole diagram of that text in place of this one; a sentence when there is none in it. */
export function importJson(session: DiagramSession, text: string): string | undefined {
  const body = normalizeBody(parseJson(text))
  if (!diagramPageList(body).some(({ nodes }) => nodes.length)) return 'There is no diagram in that file.'
  session.updateBody(() => body, undefined, { page: 0, selection: NOTHING, editing: null })
  fitSoon(session)
  return undefined
}

const ACCEPTED = { json: '.json,application/json', drawio: '.drawio,.xml,.dio' }

export async function importFile(session: DiagramSession, kind: 'json' | 'drawio'): Promise<void> {
  const files = await chooseFiles(ACCEPTED[kind])
  const notes: string[] = []
  const before = session.state.body
  for (const file of files) {
    if (file.size > MOST_DRAWIO_BYTES) {
      notes.push(`${file.name} is larger than ${Math.round(MOST_DRAWIO_BYTES / 1024 / 1024)} MB.`)
      continue
    }
    const text = await file.text()
    if (kind === 'json') {
      notes.push(importJson(session, text) ?? `Imported ${file.name}`)
      if (files.length > 1) notes.push('only the last JSON file is kept — each replaces the diagram')
    } else {
      const warnings = importDrawio(session, text)
      notes.push(warnings.length ? `${file.name}: ${warnings.slice(0, 2).join(' · ')}` : `Imported ${file.name}`)
    }
  }
  const isReplaced = kind === 'json' && session.state.body !== before
  if (isReplaced && !diagramPageList(before).every(isUntouched)) notes.push(BROUGHT_BACK)
  if (notes.length) session.tell([...new Set(notes)].join(' · '))
}

export async function importVisio(session: DiagramSession, singlePage = false): Promise<void> {
  try {
    const answer = await api.map.import()
    if (!answer.ok) return session.tell(answer.error ?? null)
    const body = normalizeBody(answer.body)
    const notes: string[] = []
    // Where there is room for one page only, nobody would find back from a second.
    if (singlePage) insertGraph(session, body, isUntouched(session.page) ? 'replace' : 'add')
    else notes.push(...addImportedPages(session, diagramPageList(body)))
    session.tell([`Imported ${answer.title}`, ...notes].join(' · '))
  } catch (error) {
    session.tell(error instanceof Error ? error.message : String(error))
  }
}

export type PictureFormat = 'png' | 'svg' | 'jpg' | 'pdf'

const mermaidOf = (session: DiagramSession): string => diagramToMermaid(asRead(session, session.page.nodes), session.page.edges, 'TD')

/** The open page, or what is selected on it, as it would be printed. */
export function pictureBody(session: DiagramSession, scope: 'page' | 'selection'): MapBody {
  const { body, page, selection } = session.state
  const { pages: _, ...whole } = diagramPageBody(body, page)
  const graph = scope === 'selection' && selection.nodes.size ? selectionSubset(session.page, selection) : whole
  return { ...whole, nodes: asRead(session, graph.nodes), edges: graph.edges }
}

/** All pages, as they are printed. */
export function printBody(session: DiagramSession): MapBody {
  const { pages, ...first } = session.state.body
  const asPrinted = <Page extends { nodes: MapNode[] }>(one: Page): Page => ({ ...one, nodes: asRead(session, one.nodes) })
  return { ...asPrinted(first), ...(pages && { pages: pages.map(asPrinted) }) }
}

export async function exportAs(session: DiagramSession, title: string, format: PictureFormat, scope: 'page' | 'selection' = 'page') {
  const map = format === 'pdf' && scope === 'page' ? printBody(session) : pictureBody(session, scope)
  try {
    const answer = await api.map.export({ map, title: title || 'diagram', format })
    session.tell(answer.ok ? `Saved ${answer.path}${answer.warning ? `. ${answer.warning}` : ''}` : (answer.error ?? null))
  } catch (error) {
    session.tell(error instanceof Error ? error.message : String(error))
  }
}

export function exportText(session: DiagramSession, title: string, kind: 'mermaid' | 'drawio' | 'json'): void {
  const { body } = session.state
  const pages = () => diagramPageList(body).map((page) => ({ ...page, nodes: asRead(session, page.nodes) }))
  const [ending, text, type] = {
    mermaid: () => ['mmd', mermaidOf(session), 'text/plain'] as const,
    drawio: () => ['drawio', writeDrawioFile(pages()), 'application/xml'] as const,
    json: () => ['ombridiagram.json', JSON.stringify(body, null, 2), 'application/json'] as const,
  }[kind]()
  const name = `${fileNameOf(title)}.${ending}`
  downloadBlob(name, text, type)
  const leavesPictures =
    kind === 'drawio' && diagramPageList(body).some(({ nodes }) => nodes.some(({ image }) => image?.startsWith('data:')))
  session.tell(`Saved ${name} to your downloads.${leavesPictures ? ' Its pictures stay here: the file has empty boxes for them.' : ''}`)
}

export async function copyMermaid(session: DiagramSession): Promise<void> {
  const done = await navigator.clipboard.writeText(mermaidOf(session)).then(
    () => true,
    () => false,
  )
  session.tell(done ? 'Mermaid copied to the clipboard.' : 'The clipboard could not be written.')
}
