// Drawings as files. One artboard, all of them, or the whole canvas; as text, as pixels, or as pages.
import { setImmediate } from 'node:timers/promises'
import type { DrawExportRequest } from '../../../bridge/families/draw.ts'
import type { SaveAnswer } from '../../../bridge/families/exportDoc.ts'
import { normalizeDrawDoc } from '../../../shared/draw/doc/normalise.ts'
import type { DrawArtboard, DrawDocV2 } from '../../../shared/draw/doc/types.ts'
import { activeArtboard, allArtboardsBox, artboardById } from '../../../shared/draw/ops/artboards.ts'
import { resolvePaint } from '../../../shared/draw/render/paint.ts'
import { drawDocToHtml, drawDocToPagesHtml, drawDocToSvg } from '../../../shared/draw/render/svg.ts'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import { askWhereToSave } from '../../calls/dialogs.ts'
import { platform } from '../../platform/contract.ts'
import { fontFaces, svgWithFonts } from '../render/fonts.ts'
import { NO_MARGINS, type PrintRender, renderToPdf, withPolicy } from '../render/render.ts'
import { fileStem, messageOf, writeWhole } from '../saveFile.ts'
import { pngWithDpi } from './dpi.ts'
import { alreadyThere, perArtboardPaths } from './files.ts'

type Scope = NonNullable<DrawExportRequest['scope']>
interface Frame {
  artboardId?: string
  canvas?: boolean
}
interface Size {
  w: number
  h: number
}

/** What the platform draws at most along one side. */
const MOST_PIXELS = 8_000
const CSS_DPI = 96

const chosenArtboard = (doc: DrawDocV2, id: string | undefined): DrawArtboard =>
  (id === undefined ? undefined : artboardById(doc, id)) ?? activeArtboard(doc)
/** A drawing with a resolution has a size on paper. */
function pdfCssSize({ settings }: DrawDocV2, { w, h }: Size): Size {
  const scale = settings.dpi ? CSS_DPI / settings.dpi : 1
  return { w: w * scale, h: h * scale }
}
const inches = (pixels: number): number => Math.max(pixels, 1) / CSS_DPI
const withFonts = async (html: string, title = ''): Promise<string> => {
  const faces = await fontFaces(html)
  return html.replace('</head>', () => `<title>${escapeHtml(title || 'Artwork')}</title><style>${faces}</style></head>`)
}

export async function renderPng(doc: DrawDocV2, frame: Frame): Promise<Uint8Array> {
  const { renderer, pictures } = platform()
  const board = chosenArtboard(doc, frame.artboardId)
  const { w, h } = frame.canvas ? allArtboardsBox(doc) : board
  const size = { width: Math.max(1, Math.round(w)), height: Math.max(1, Math.round(h)) }
  const scale = Math.min(1, MOST_PIXELS / size.width, MOST_PIXELS / size.height)
  const shown = { width: Math.max(1, Math.round(size.width * scale)), height: Math.max(1, Math.round(size.height * scale)) }
  const transparent = !!frame.canvas || resolvePaint(doc, board.background).type === 'none'
  const html = drawDocToHtml(doc, { ...frame, artboardId: board.id, cssSize: { w: shown.width, h: shown.height } })
  const shot = await renderer.withPage(withPolicy(await withFonts(html)), { size: shown, transparent }, (page) => page.png(shown))
  const fits = shot.width === size.width && shot.height === size.height
  const png = fits ? shot.png : await pictures.convert(shot.png, { size, format: 'png' })
  if (!png) throw new Error('the picture could not be drawn')
  return pngWithDpi(png, doc.settings.dpi)
}

export async function pdfRender(doc: DrawDocV2, artboardId: string | undefined, title?: string): Promise<PrintRender> {
  const board = artboardId === undefined ? doc.artboards[0] : chosenArtboard(doc, artboardId)
  const cssSize = pdfCssSize(doc, board as DrawArtboard)
  const html =
    artboardId === undefined
      ? drawDocToPagesHtml(doc, (one) => pdfCssSize(doc, one))
      : drawDocToHtml(doc, { artboardId, cssSize }).replace(
          '</head>',
          `<style>@page{size:${cssSize.w}px ${cssSize.h}px;margin:0}</style></head>`,
        )
  return {
    html: await withFonts(html, title),
    size: { width: Math.ceil(cssSize.w), height: Math.ceil(cssSize.h) },
    pdf: { background: true, preferPageRule: true, paper: { width: inches(cssSize.w), height: inches(cssSize.h) }, margins: NO_MARGINS },
  }
}

/** With a single artboard there is nothing to choose but whether the file has its name. */
function scopeOf(doc: DrawDocV2, { format, scope }: DrawExportRequest): Scope {
  if (doc.artboards.length === 1) return scope === 'each' ? 'each' : 'artboard'
  if (scope === 'artboard' || scope === 'each' || scope === 'canvas' || scope === 'pages') return scope
  return format === 'pdf' ? 'pages' : 'artboard'
}

async function makeFile(doc: DrawDocV2, format: DrawExportRequest['format'], frame: Frame, title = ''): Promise<Uint8Array | string> {
  if (format === 'svg') return svgWithFonts(drawDocToSvg(doc, frame))
  return format === 'png' ? renderPng(doc, frame) : renderToPdf(await pdfRender(doc, frame.artboardId, title))
}

/** One file an artboard. Those that would be written over are asked about once. */
async function writeEach(doc: DrawDocV2, format: 'svg' | 'png', path: string): Promise<SaveAnswer> {
  const paths = perArtboardPaths(path, doc.artboards)
  const there = alreadyThere(paths)
  if (there.length) {
    const answer = await platform().dialogs.ask({
      title: 'Export each artboard',
      text: there.length === 1 ? 'Replace the file that is there already?' : `Replace the ${there.length} files that are there already?`,
      detail: there.map((one) => one.replace(/^.*[/\\]/, '')).join('\n'),
      buttons: ['Cancel', 'Replace'],
      normal: 1,
      cancel: 0,
    })
    if (answer !== 1) return { ok: false }
  }
  for (const [at, { id }] of doc.artboards.entries()) {
    await writeWhole(paths[at] as string, await makeFile(doc, format, { artboardId: id }))
    // Others are served in between.
    await setImmediate()
  }
  const [first = path] = paths
  return { ok: true, path: paths.length > 1 ? `${first} and ${paths.length - 1} more` : first }
}

export async function exportDraw(request: DrawExportRequest): Promise<SaveAnswer> {
  const { format, title } = request
  if (format !== 'svg' && format !== 'png' && format !== 'pdf') return { ok: false, error: 'Could not export: this format is not known.' }
  if (!platform().windows.all().length) return { ok: false, error: 'No window is open to save from.' }
  const doc = normalizeDrawDoc(request.draw)
  const scope = scopeOf(doc, request)
  const kind = format.toUpperCase()
  const heading = scope === 'each' ? `Export each artboard as ${kind}` : `Export ${kind}`
  const path = await askWhereToSave(heading, `${fileStem(title, 'artwork')}.${format}`, [{ name: kind, extensions: [format] }])
  if (!path) return { ok: false }
  try {
    if (scope === 'each' && format !== 'pdf') return await writeEach(doc, format, path)
    const board = chosenArtboard(doc, request.artboardId)
    const isAll = format === 'pdf' && scope === 'pages'
    const frame: Frame = scope === 'canvas' && format !== 'pdf' ? { canvas: true } : isAll ? {} : { artboardId: board.id }
    await writeWhole(path, await makeFile(doc, format, frame, title))
    return { ok: true, path }
  } catch (fault) {
    return { ok: false, error: `Could not export: ${messageOf(fault)}` }
  }
}
