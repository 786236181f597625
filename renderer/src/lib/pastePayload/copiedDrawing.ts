// Objects of a drawing are copied as one item with their vectors and a picture, for other programs. The browser hands our own form of
// that item to no paste event, so the vectors carry a mark by which this window knows them again.
let last: { mark: string; json: string } | null = null
let count = 0

/** The vectors with their mark. */
export function markCopiedDrawing(svg: string, json: string): string {
  count++
  const mark = `copied-${Date.now().toString(36)}-${count}`
  last = { mark, json }
  return svg.replace('<svg ', `<svg id="${mark}" `)
}
/** The objects behind vectors that were copied here last. */
export const copiedDrawingOf = (svg: string): string => (last && svg.slice(0, 2000).includes(last.mark) ? last.json : '')
