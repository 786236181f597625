// Diagrams as files and on paper.
import { setImmediate } from 'node:timers/promises'
import type { MapExportRequest, MapExportResult } from '../../bridge/families/map.ts'
import { normalizeBody } from '../../shared/diagrams/body.ts'
import { shownGraph } from '../../shared/diagrams/layers.ts'
import { diagramPageBody, diagramPageList } from '../../shared/diagrams/pages.ts'
import { createPageRouter } from '../../shared/diagrams/routing/page.ts'
import { type DrawnDiagram, iconsOf, type MapSvg, paintDiagram } from '../../shared/diagrams/svg/diagram.ts'
import type { MapBody } from '../../shared/diagrams/types.ts'
import { escapeHtml } from '../../shared/printing/escapeHtml.ts'
import { fontFaces, svgWithFonts } from '../export/render/fonts.ts'
import { fileStem, writeWhole } from '../export/saveFile.ts'
import { type PdfOptions, platform } from '../platform/contract.ts'
import { iconOutlines } from './font.ts'

export interface DiagramPrint extends MapSvg {
  /** The picture alone on a page of its own size, fonts inside. Further pages of the diagram follow. */
  html: string
  pdf: PdfOptions
  warning?: string
}

/** What the platform draws at most along one side. */
const MOST_PIXELS = 8_000
const LINES_AT_ONCE = 40

/** Routes a few lines at a time: others are served in between. */
async function drawInSlices(body: MapBody): Promise<DrawnDiagram> {
  const { lineJumps, defaultRouting } = body.settings ?? {}
  const shown = shownGraph(body, body.layers)
  const route = createPageRouter()
  for (let end = LINES_AT_ONCE; end < shown.edges.length; end += LINES_AT_ONCE) {
    route(shown.nodes, shown.edges.slice(0, end), { defaultRouting })
    await setImmediate()
  }
  return { body, shown, routes: route(shown.nodes, shown.edges, { defaultRouting, lineJumps }) }
}

interface Sheets {
  style: string
  body: string
}
const sheetOf = ({ svg, width, height }: MapSvg): Sheets => ({
  style: `@page{size:${width}px ${height}px;margin:0}svg{display:block;width:${width}px;height:${height}px}`,
  body: svg,
})
/** Each on a page of its own size. */
const sheetsOf = (pictures: readonly MapSvg[]): Sheets => ({
  style: pictures
    .map(({ width, height }, at) => {
      const size = `width:${width}px;height:${height}px`
      return `@page p${at}{size:${width}px ${height}px;margin:0}.p${at}{page:p${at};${size};overflow:hidden}.p${at} svg{display:block;${size}}`
    })
    .join(''),
  body: pictures.map(({ svg }, at) => `<div class="p${at}">${svg}</div>`).join(''),
})

async function page(pictures: readonly [MapSvg, ...MapSvg[]], title: string): Promise<string> {
  const { body, style } = pictures.length > 1 ? sheetsOf(pictures) : sheetOf(pictures[0])
  const head = `<meta charset="utf-8"><title>${escapeHtml(title || 'Diagram')}</title>`
  const rules = `${await fontFaces(body)}${style}html,body{margin:0;padding:0;background:transparent}`
  return `<!doctype html><html><head>${head}<style>${rules}</style></head><body>${body}</body></html>`
}

/** Those with something on them, or the first. */
function pagesOf(map: MapBody): MapBody[] {
  const filled = diagramPageList(map).flatMap(({ nodes }, at) => (nodes.length ? [diagramPageBody(map, at)] : []))
  return filled.length ? filled : [diagramPageBody(map, 0)]
}

export async function mapPrintRender(map: MapBody, title = ''): Promise<DiagramPrint> {
  const made: MapSvg[] = []
  let isWithoutIcons = false
  for (const one of pagesOf(map)) {
    const drawn = await drawInSlices(one)
    const names = iconsOf(drawn.shown)
    const icons = names.length ? await iconOutlines(names) : undefined
    isWithoutIcons ||= names.length > 0 && !icons
    made.push(paintDiagram(drawn, { icons }))
  }
  const pictures = made as [MapSvg, ...MapSvg[]]
  const [picture] = pictures
  const { width, height } = picture
  return {
    ...picture,
    html: await page(pictures, title),
    pdf: {
      background: true,
      preferPageRule: true,
      paper: { width: width / 96, height: height / 96 },
      margins: { top: 0, right: 0, bottom: 0, left: 0 },
    },
    ...(isWithoutIcons && { warning: 'Icons may not render in this export: the icon font was not found.' }),
  }
}

async function raster({ svg, width, height }: MapSvg, format: 'png' | 'jpg'): Promise<{ bytes: Uint8Array; warning?: string }> {
  const { renderer, pictures } = platform()
  const scale = Math.min(1, MOST_PIXELS / width, MOST_PIXELS / height)
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  const html = await page([{ svg, ...size }], '')
  const { png } = await renderer.withPage(html, { size, transparent: format === 'png' }, (sheet) => sheet.png())
  const bytes = format === 'png' ? png : await pictures.convert(png, { format: 'jpeg', quality: 92 })
  if (!bytes) throw new Error('the picture could not be converted')
  const warning = `The picture was scaled down to ${size.width} × ${size.height} pixels, the largest size for this format. SVG and PDF keep the full size.`
  return { bytes, ...(scale < 1 && { warning }) }
}

export async function exportMap({ map, title, format }: MapExportRequest): Promise<MapExportResult> {
  if (!['svg', 'png', 'jpg', 'pdf'].includes(format)) return { ok: false, error: 'Could not export: this format is not known.' }
  const { dialogs, windows, renderer } = platform()
  const name = format.toUpperCase()
  const path = await dialogs.saveAs({
    title: `Export ${name}`,
    startAt: `${fileStem(title?.trim(), 'diagram')}.${format}`,
    filters: [{ name, extensions: [format] }],
    over: windows.focused() ?? windows.all()[0],
  })
  if (!path) return { ok: false }
  try {
    const print = await mapPrintRender(normalizeBody(map), title?.trim())
    const warnings = [print.warning]
    if (format === 'svg') await writeWhole(path, await svgWithFonts(print.svg))
    else if (format === 'pdf') {
      await writeWhole(path, await renderer.withPage(print.html, { size: print }, (sheet) => sheet.pdf(print.pdf)))
    } else {
      const { bytes, warning } = await raster(print, format)
      warnings.push(warning)
      await writeWhole(path, bytes)
    }
    const warning = warnings.filter(Boolean).join(' ')
    return { ok: true, path, ...(warning && { warning }) }
  } catch (fault) {
    return { ok: false, error: `Could not export: ${fault instanceof Error ? fault.message : String(fault)}` }
  }
}
