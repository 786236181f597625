// Groups of a slide. The writer has none: what belongs together is put into one once the slide is written.
import type { SlideElement } from '../../../shared/slides/types.ts'

const THING = /<p:(sp|pic|graphicFrame)>[\s\S]*?<\/p:\1>/g
const FRAME = /<[ap]:xfrm\b[^>]*>\s*<a:off x="(-?\d+)" y="(-?\d+)"\/>\s*<a:ext cx="(\d+)" cy="(\d+)"\/>/

/** Its own lengths are those of the slide. */
function groupOf(things: readonly string[], id: number): string {
  const frames = things.map((thing) => (FRAME.exec(thing) ?? []).slice(1).map(Number) as [x: number, y: number, w: number, h: number])
  const [left, top] = [Math.min(...frames.map(([x]) => x)), Math.min(...frames.map(([, y]) => y))]
  const width = Math.max(...frames.map(([x, , w]) => x + w)) - left
  const height = Math.max(...frames.map(([, y, , h]) => y + h)) - top
  const [at, size] = [`x="${left}" y="${top}"`, `cx="${width}" cy="${height}"`]
  const frame = `<a:xfrm><a:off ${at}/><a:ext ${size}/><a:chOff ${at}/><a:chExt ${size}/></a:xfrm>`
  const name = `<p:nvGrpSpPr><p:cNvPr id="${id}" name="Group"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>`
  return `<p:grpSp>${name}<p:grpSpPr>${frame}</p:grpSpPr>${things.join('')}</p:grpSp>`
}

/** `written`: the elements that are on the slide, in their order; those of a group stand side by side. */
export function withGroups(xml: string, written: readonly SlideElement[]): string {
  const things = xml.match(THING) ?? []
  let id = Math.max(...[...xml.matchAll(/<p:cNvPr id="(\d+)"/g)].map(([, own]) => Number(own)))
  let at = -1
  return xml.replace(THING, (thing) => {
    at++
    const group = written[at]?.groupId
    const isOwn = (index: number) => written[index]?.groupId === group
    if (!group || (!isOwn(at - 1) && !isOwn(at + 1))) return thing
    if (isOwn(at - 1)) return ''
    return groupOf(
      things.filter((_, index) => isOwn(index)),
      ++id,
    )
  })
}
