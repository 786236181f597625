// Diagrams as files and on paper.
import { setImmediate } from 'node:timers/promises'
import type { MapExportRequest, MapExportResult } from '../../bridge/families/map.ts'
import { normalizeBody } from '../../shared/diagrams/body.ts'
import { shownGraph } from '../../shared/diagrams/layers.ts'
import { createPageRouter } from '../../shared/diagrams/routing/page.ts'
import { type DrawnDiagram, iconsOf, type MapSvg, paintDiagram } from '../../shared/diagrams/svg/diagram.ts'
import type { MapBody } from '../../shared/diagrams/types.ts'
import { fileStem, writeWhole } from '../export/saveFile.ts'
import { type PdfOptions, platform } from '../platform/contract.ts'
import { iconOutlines, textFontCss } from './font.ts'

export interface DiagramPrint extends MapSvg {
  /** The picture alone on a page of its own size, fonts inside. */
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

const page = (svg: string, font: string, width: number, height: number) =>
  `<!doctype html><html><head><meta charset="utf-8"><style>${font}@page{size:${width}px ${height}px;margin:0}html,body{margin:0;padding:0;background:transparent}svg{display:block;width:${width}px;height:${height}px}</style></head><body>${svg}</body></html>`

export async function mapPrintRender(map: MapBody): Promise<DiagramPrint> {
  const drawn = await drawInSlices(map)
  const names = iconsOf(drawn.shown)
  const icons = names.length ? await iconOutlines(names) : undefined
  const picture = paintDiagram(drawn, { icons })
  const { svg, width, height } = picture
  return {
    ...picture,
    html: page(svg, await textFontCss(), width, height),
    pdf: {
      background: true,
      preferPageRule: true,
      paper: { width: width / 96, height: height / 96 },
      margins: { top: 0, right: 0, bottom: 0, left: 0 },
    },
    ...(names.length > 0 && !icons && { warning: 'Icons may not render in this export: the icon font was not found.' }),
  }
}

async function raster({ svg, width, height }: MapSvg, format: 'png' | 'jpg'): Promise<{ bytes: Uint8Array; warning?: string }> {
  const { renderer, pictures } = platform()
  const scale = Math.min(1, MOST_PIXELS / width, MOST_PIXELS / height)
  const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
  const html = page(svg, await textFontCss(), size.width, size.height)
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
    const print = await mapPrintRender(normalizeBody(map))
    const warnings = [print.warning]
    if (format === 'svg') await writeWhole(path, print.svg)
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
