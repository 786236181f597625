// Files that come into the open drawing, or become one of their own.

import { putAsset } from '../../../../shared/draw/doc/assets.ts'
import { drawId } from '../../../../shared/draw/doc/ids.ts'
import { sniffImageType } from '../../../../shared/draw/doc/pictureFiles.ts'
import type { DrawDocV2, DrawPoint } from '../../../../shared/draw/doc/types.ts'
import { buildImportedDrawing } from '../../../../shared/draw/import/importSvg.ts'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import { api } from '../../lib/api/index.ts'
import { drawStructure } from '../core/bodies.ts'
import type { DrawEditor } from '../core/editor.ts'
import type { PlaceItem, PlaceQueue, PlaceReport } from '../core/placeQueue.ts'
import { placeDrawItem, placeStatus, showPlaceReports } from '../tools/placing.ts'
import { type DrawFile, isItem, type PrepareOptions, prepareDrawFile, prepareFiles } from './prepare.ts'
import { importSvgBytes, MOST_FILE } from './readSvg.ts'
import { selectedImage } from './selectedImage.ts'

type Purpose = Parameters<typeof api.draw.pickImportFiles>[0]['purpose']
const optionsOf = (editor: DrawEditor, page?: number): PrepareOptions => ({
  dpi: editor.doc().settings.dpi,
  structure: drawStructure(editor.get()),
  ...(page !== undefined && { page }),
})

/** Clears the line at the foot also when something fails. */
async function whileBusy<Answer>(editor: DrawEditor, text: string, run: () => Promise<Answer>): Promise<Answer> {
  editor.busy(text)
  try {
    return await run()
  } finally {
    editor.busy(null)
  }
}
async function pick(editor: DrawEditor, purpose: Purpose): Promise<{ files: DrawFile[]; left: string[] }> {
  const { files, skipped } = await api.draw.pickImportFiles({ purpose })
  const left = skipped.map(({ name, reason }) => `${name} was not read: ${reason}.`)
  if (!files.length && left.length) editor.status(left.join(' '))
  return { files, left }
}

function startPlacing(editor: DrawEditor, items: readonly PlaceItem[], template: boolean, reports: readonly PlaceReport[]): void {
  const placing: PlaceQueue = { items, template, reports }
  // Taking another tool in hand ends a queue, so the tool comes first.
  editor.setTool('place')
  editor.set({ placing, status: placeStatus(placing) })
  editor.ui.focus()
}

/** Several pages: which one is asked before it is placed. */
const pending = new WeakMap<DrawEditor, { file: DrawFile; template: boolean }>()
const isPdf = ({ bytes, name }: DrawFile) => sniffImageType(bytes, name) === 'pdf'

export async function placeFiles(editor: DrawEditor, template: boolean): Promise<void> {
  const { files, left } = await pick(editor, 'place')
  const [first, another] = files
  if (!first) return
  if (!another && isPdf(first)) {
    const page = await whileBusy(editor, 'Reading PDF…', () => api.draw.pdfPage({ bytes: first.bytes }))
    if (page.ok && page.pages > 1) {
      pending.set(editor, { file: first, template })
      editor.set({ dialog: { id: 'place-pdf-page', props: { name: first.name, pages: page.pages, template } } })
      return
    }
  }
  const text = another ? `Preparing ${files.length} files…` : `Preparing ${first.name}…`
  const { errors, items } = await whileBusy(editor, text, () => prepareFiles(files, optionsOf(editor)))
  const lines = [...left, ...errors]
  if (items.length) startPlacing(editor, items, template, lines.length ? [{ name: 'Not placed', lines }] : [])
  else if (lines.length) editor.status(lines.join(' '))
}

export async function placePendingPdfPage(editor: DrawEditor, argument: unknown): Promise<void> {
  const held = pending.get(editor)
  pending.delete(editor)
  if (!held) return
  const page = Math.max(1, Math.round(Number((argument as { page?: unknown } | undefined)?.page)) || 1)
  const made = await whileBusy(editor, `Rendering page ${page}…`, () => prepareDrawFile(held.file, optionsOf(editor, page)))
  if (isItem(made)) startPlacing(editor, [made], held.template, [])
  else editor.status(made.error)
}

const STEP = 20
export async function placeFilesAt(
  editor: DrawEditor,
  files: readonly DrawFile[],
  point: DrawPoint,
  left: readonly string[] = [],
): Promise<void> {
  if (editor.get().readOnly) return editor.status('This document is read-only, so files can’t be placed in it.')
  const [first] = files
  if (!first && !left.length) return
  const text = files.length === 1 ? `Placing ${first?.name}…` : `Placing ${files.length} files…`
  const { errors, items } = await whileBusy(editor, text, () => prepareFiles(files, optionsOf(editor)))
  let doc: DrawDocV2 = editor.doc()
  const ids: string[] = []
  for (const [at, item] of items.entries()) {
    const placed = placeDrawItem(doc, item, { x: point.x + at * STEP, y: point.y + at * STEP, ...item.size })
    doc = placed.doc
    ids.push(...placed.ids)
  }
  const [item] = items
  if (item) {
    editor.history.commit(doc, items.length === 1 ? `Place ${item.label}` : `Place ${items.length} files`)
    editor.select(ids)
  }
  const lines = [...left, ...errors]
  const reports = [
    ...items.flatMap(({ name, report }) => (report?.length ? [{ name, lines: report }] : [])),
    ...(lines.length ? [{ name: 'Not placed', lines }] : []),
  ]
  if (reports.length) showPlaceReports(editor, reports)
  else if (item) editor.status(items.length === 1 ? `Placed ${item.name}.` : `Placed ${items.length} files.`)
}

/** What was dropped from the system: a file that is too large is not read at all. */
export async function placeDroppedFiles(editor: DrawEditor, argument: unknown): Promise<void> {
  const { files = [], point = { x: 0, y: 0 } } = (argument ?? {}) as { files?: readonly File[]; point?: DrawPoint }
  const read: DrawFile[] = []
  const left: string[] = []
  for (const file of files) {
    if (file.size > MOST_FILE) left.push(`${file.name} is larger than 40 MB.`)
    else
      await file.arrayBuffer().then(
        (buffer) => read.push({ name: file.name, bytes: new Uint8Array(buffer) }),
        () => left.push(`${file.name} could not be read.`),
      )
  }
  await placeFilesAt(editor, read, point, left)
}

export async function importSvgIntoDrawing(editor: DrawEditor): Promise<void> {
  const [file] = (await pick(editor, 'import')).files
  if (!file) return
  const { name } = file
  const made = await whileBusy(editor, `Importing ${name}…`, () => prepareDrawFile(file, optionsOf(editor)))
  if (!isItem(made)) return editor.status(made.error)
  if (made.label !== 'SVG') return editor.status(`${name} is not an SVG file. Use File › Place for images and PDFs.`)
  const { x, y } = activeArtboard(editor.doc())
  const { doc, ids } = placeDrawItem(editor.doc(), made, { x, y, ...made.size })
  editor.history.commit(doc, 'Import SVG')
  editor.select(ids)
  if (made.report?.length) showPlaceReports(editor, [{ name, lines: made.report }])
  else editor.status(`Imported ${name}.`)
}

export async function openSvgFile(editor: DrawEditor): Promise<void> {
  const actions = editor.host.docOps()
  const [file] = (await pick(editor, 'open')).files
  if (!file || !actions) return
  const { bytes, name } = file
  const type = sniffImageType(bytes, name)
  if (type !== 'svg' && type !== 'svgz') return editor.status(`${name} is not an SVG file.`)
  try {
    const { body, lines, summary } = await whileBusy(editor, `Opening ${name}…`, async () => {
      const { result } = await importSvgBytes(bytes, type === 'svgz', { mode: 'open' })
      const doc = buildImportedDrawing(result, drawId)
      return { body: JSON.parse(JSON.stringify(doc)), lines: result.report.lines(), summary: result.report.summary }
    })
    const title = name.replace(/\.svgz?$/i, '').trim() || 'Untitled artwork'
    const create = () => actions.newDocument({ title, body })
    if (!lines.length) return await create()
    const reports: PlaceReport[] = [{ name, lines: [summary, ...lines] }]
    editor.set({ dialog: { id: 'import-report', props: { reports, action: { label: 'Open drawing', run: create } } } })
  } catch (error) {
    editor.status(`${name}: ${error instanceof Error ? error.message : 'it could not be read.'}`)
  }
}

/** The new picture is shown as large for each of its pixels as the old one was. */
export async function replaceImageFromFile(editor: DrawEditor): Promise<void> {
  const chosen = selectedImage(editor)
  const [file] = chosen ? (await pick(editor, 'replace')).files : []
  if (!chosen || !file) return
  const made = await whileBusy(editor, `Preparing ${file.name}…`, () => prepareDrawFile(file, optionsOf(editor)))
  if (!isItem(made)) return editor.status(made.error)
  if (made.label === 'SVG') return editor.status('Replace takes an image or a PDF page. To bring in SVG art, use File › Place.')
  const doc = editor.doc()
  const old = findDrawObject(doc, chosen.id)?.node
  if (old?.type !== 'image') return editor.status('The image is no longer there, so nothing was replaced.')
  const { assets, nodes } = made.make({ x: old.x, y: old.y, ...made.size })
  const [image] = nodes
  const asset = image?.type === 'image' ? assets[image.assetId] : undefined
  if (image?.type !== 'image' || !asset) return
  const before = Object.hasOwn(doc.assets, old.assetId) ? doc.assets[old.assetId] : undefined
  const size = { w: asset.w ?? made.size.w, h: asset.h ?? made.size.h }
  const put = putAsset(doc.assets, asset.dataUrl, size)
  const w = size.w * (old.w / (before?.w ?? made.size.w))
  const h = size.h * (old.h / (before?.h ?? made.size.h))
  const { alt, name } = image
  const next = changeObjects({ ...doc, assets: put.assets }, new Set([old.id]), (object) =>
    object.type === 'image' ? { ...object, assetId: put.id, w, h, ...(name && { name }), ...(alt !== undefined && { alt }) } : object,
  )
  editor.history.commit(next, 'Replace image')
  if (made.report?.length) showPlaceReports(editor, [{ name: file.name, lines: made.report }])
  else editor.status(`Replaced with ${file.name}.`)
}
