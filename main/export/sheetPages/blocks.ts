// Charts and pivot tables, which stand on pages of their own after the grid.
import { escapeHtml } from '../../../shared/printing/escapeHtml.ts'
import type { PrintBlock } from '../../../shared/printing/sheetModel.ts'
import { placeholder } from './cells.ts'
import { type PaperGeometry, printableSize } from './paginate.ts'

const GAP = 24
const CAPTION = 22

function blockHtml({ label, html, w, h }: PrintBlock, scale: number, isFirst: boolean): string {
  const inside = `<div style="width:${w}px;height:${h}px;transform:scale(${scale});transform-origin:0 0">${html ?? placeholder(label, w, h)}</div>`
  const box = `<div style="width:${w * scale}px;height:${h * scale}px;overflow:hidden">${inside}</div>`
  const name = escapeHtml(label)
  return `<figure class="blk" data-block="${name}"${isFirst ? '' : ` style="margin-top:${GAP}px"`}><figcaption>${name}</figcaption>${box}</figure>`
}

/** What stands on each page. One that is higher than a page has its own and is cut at its edge. */
export function blockPages(blocks: readonly PrintBlock[], geometry: PaperGeometry): string[] {
  const { width, height } = printableSize(geometry)
  const pages: string[] = []
  let used = 0
  for (const block of blocks) {
    const scale = Math.min(1, width / Math.max(block.w, 1))
    const need = block.h * scale + CAPTION
    const isFirst = !pages.length || used + GAP + need > height
    const text = blockHtml(block, scale, isFirst)
    if (isFirst) pages.push(text)
    else pages[pages.length - 1] += text
    used = isFirst ? need : used + GAP + need
  }
  return pages
}
