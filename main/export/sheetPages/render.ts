// A tab of a spreadsheet on paper.

import { setImmediate } from 'node:timers/promises'
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import type { SheetPrintModel } from '../../../shared/printing/sheetModel.ts'
import { fontFaces } from '../render/fonts.ts'
import { NO_MARGINS, type PrintRender } from '../render/render.ts'
import { blockPages } from './blocks.ts'
import { gridHtml } from './cells.ts'
import { geometryFor, type Paper, type PaperGeometry, paginateSheet } from './paginate.ts'

const STYLE = `
*, *::before, *::after { box-sizing: border-box; }
body { margin: 0; color: #111; font: 11pt Calibri, Arial, Helvetica, sans-serif; }
.page { position: relative; overflow: hidden; break-after: page; } .page:last-child { break-after: auto; }
.area { position: relative; width: 100%; height: 100%; overflow: hidden; }
table { border-collapse: collapse; table-layout: fixed; }
/* As in the window, where it is told whether a number fits into its cell. */
.grid, .nogrid { font: 13px Inter, Calibri, Arial, Helvetica, sans-serif; font-variant-numeric: tabular-nums; font-variant-ligatures: none; }
td { position: relative; padding: 0 4px; overflow: hidden; border: 1px solid transparent; vertical-align: bottom; white-space: nowrap; }
.grid td { border-color: #d4d4d4; } td > svg { display: block; }
.bar { position: absolute; top: 3px; bottom: 3px; left: 0; opacity: 0.35; } .v { position: relative; }
.on { display: inline-block; overflow: hidden; background: #fff; vertical-align: bottom; } .icon { margin-right: 4px; font-size: 9pt; }
.over { position: absolute; overflow: hidden; }
.ph { display: flex; align-items: center; justify-content: center; padding: 4px; border: 1px dashed #999; color: #555; text-align: center;
  background: repeating-linear-gradient(45deg, #fafafa 0 8px, #f0f0f0 8px 16px); }
.blk { margin: 0; break-inside: avoid; } figcaption { height: 22px; font-size: 10pt; font-weight: 700; }`

const PAGES_AT_ONCE = 10

export async function sheetPrintHtml(model: SheetPrintModel, geometry: PaperGeometry): Promise<string> {
  const { name, width, height, margin, landscape, scale = 1 } = geometry
  const { top, right, bottom, left } = margin
  const place = `width:${width}px;height:${height}px;padding:${top}in ${right}in ${bottom}in ${left}in`
  const paper = (inside: string) => `<section class="page" style="${place}"><div class="area">${inside}</div></section>`
  const sheets: string[] = []
  for (const [at, page] of paginateSheet(model, geometry).entries()) {
    const grid = gridHtml(model, page)
    sheets.push(paper(scale < 1 ? `<div style="zoom:${scale}">${grid}</div>` : grid))
    // Others are served while a long table is written.
    if (at % PAGES_AT_ONCE === PAGES_AT_ONCE - 1) await setImmediate()
  }
  sheets.push(...blockPages(model.blocks ?? [], geometry).map(paper))
  const text = sheets.length ? sheets.join('') : paper('')
  const fonts = await fontFaces(['Inter', ...new Set(Object.values(model.cells).map(({ fontFamily = '' }) => fontFamily))].join())
  const head = `<title>${escapeHtml(model.sheetName)}</title><style>${fonts}@page{size:${name}${landscape ? ' landscape' : ''};margin:0}${STYLE}</style>`
  return `<!doctype html><html><head>${head}</head><body>${text}</body></html>`
}

export async function sheetPrintRender(sheet: SheetPrintModel, paper: Paper): Promise<PrintRender> {
  const geometry = geometryFor(sheet, paper)
  const { name, width, height, landscape = false } = geometry
  return {
    html: await sheetPrintHtml(sheet, geometry),
    size: { width, height },
    pdf: { background: true, paper: name, landscape, margins: NO_MARGINS },
  }
}
