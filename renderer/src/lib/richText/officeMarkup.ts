// Markup that word processors put on the clipboard, in the form that the editor reads. They still write as pages did thirty years ago, and
// their footnotes are links to the end of the text.

const SIZES = [10, 13, 16, 18, 24, 32, 48]
const LENGTHS: Readonly<Record<string, number>> = { px: 1, pt: 96 / 72, in: 96, cm: 96 / 2.54, mm: 96 / 25.4 }

function inPixels(length: string): string {
  const [, value, unit = ''] = /^([\d.]+)(px|pt|in|cm|mm)$/.exec(length) ?? []
  const factor = LENGTHS[unit]
  return value && factor ? `${Math.round(Number(value) * factor * 10) / 10}px` : ''
}

function readFont(font: HTMLElement): void {
  const span = font.ownerDocument.createElement('span')
  const { color, face, size } = Object.fromEntries([...font.attributes].map(({ name, value }) => [name, value]))
  span.style.color = color || font.style.color
  span.style.fontFamily = face || font.style.fontFamily
  span.style.fontSize = inPixels(font.style.fontSize) || (size && SIZES[Number(size) - 1] ? `${SIZES[Number(size) - 1]}px` : '')
  span.append(...font.childNodes)
  font.replaceWith(span)
}

const FOLLOWS = Node.DOCUMENT_POSITION_FOLLOWING
/** A mark leads to its note, and the note leads back. */
function readNotes(holder: HTMLElement): void {
  const links = [...holder.querySelectorAll<HTMLAnchorElement>('a[name][href^="#"]')]
  const byName = new Map(links.map((link) => [`#${link.getAttribute('name')}`, link]))
  for (const mark of links) {
    const back = byName.get(mark.getAttribute('href') ?? '')
    if (!back || byName.get(back.getAttribute('href') ?? '') !== mark || !(mark.compareDocumentPosition(back) & FOLLOWS)) continue
    const note = ['div', 'li', 'p'].map((name) => back.closest(name)).find((one) => one && one !== holder && !one.contains(mark))
    if (!note) continue
    back.remove()
    const raised = holder.ownerDocument.createElement('sup')
    raised.dataset.footnote = (note.textContent ?? '').replace(/\s+/g, ' ').trim()
    note.remove()
    mark.replaceWith(raised)
  }
}

export function readOfficeMarkup(html: string): string {
  if (!/<font\b|\salign=|line-height|<a\b[^>]*\sname=/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  readNotes(body)
  for (const font of body.querySelectorAll<HTMLElement>('font')) readFont(font)
  for (const block of body.querySelectorAll<HTMLElement>(':is(p, h1, h2, h3, h4, h5, h6)[align]')) {
    block.style.textAlign ||= block.getAttribute('align') ?? ''
  }
  // The distance of lines is a factor here: a length would be one for letters of a single size.
  for (const block of body.querySelectorAll<HTMLElement>('[style*="line-height"]')) {
    const { lineHeight } = block.style
    const factor = lineHeight.endsWith('%') ? Number.parseFloat(lineHeight) / 100 : Number(lineHeight)
    block.style.lineHeight = factor > 0 ? String(factor) : ''
  }
  return body.innerHTML
}
