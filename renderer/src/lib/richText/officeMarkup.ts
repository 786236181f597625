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
const isSign = ({ textContent }: Element) => /^\S{0,8}$/.test(textContent?.trim() ?? '')
/** Our own and those of word processors: "sdfootnote1anc" leads to "sdfootnote1sym", "_ftnref1" to "_ftn1". */
const NOTE_LINK = /#(sd(?:foot|end)note\d+|_(?:ftn|edn))(?:(anc|sym)|(ref)?(\d+))$/
/** Texts that show no footnotes keep the links without their names, which the other end still says. */
function nameOf(link: HTMLAnchorElement): string | null {
  const [, note, end, ref, number] = NOTE_LINK.exec(link.getAttribute('href') ?? '') ?? []
  const own = end ? (end === 'anc' ? 'sym' : 'anc') : `${ref ? '' : 'ref'}${number}`
  return link.getAttribute('name') || (note ? note + own : null)
}

/** A mark leads to its note, and the note leads back. So does a table of contents: by its titles, to whole chapters. */
export function notesIn(holder: HTMLElement) {
  const links = [...holder.querySelectorAll<HTMLAnchorElement>('a[href*="#"]')].filter(nameOf)
  const byName = Map.groupBy(links, nameOf)
  // Browsers and programs put the address of the page before it. Parts that were copied one after the other begin with the same names.
  const targetOf = (link: HTMLAnchorElement) => {
    const alike = byName.get(nameOf(link)) ?? []
    const targets = byName.get(/#(.*)/.exec(link.getAttribute('href') ?? '')?.[1] ?? '') ?? []
    return targets.length === alike.length ? targets[alike.indexOf(link)] : undefined
  }
  return links.flatMap((mark) => {
    const back = targetOf(mark)
    if (!back || targetOf(back) !== mark || !(mark.compareDocumentPosition(back) & FOLLOWS) || !isSign(mark)) return []
    const note = ['div', 'li', 'p']
      .map((name) => back.closest<HTMLElement>(name))
      .find((one) => one && one !== holder && !one.contains(mark))
    return note && !note.querySelector('h1, h2, h3, h4, h5, h6') ? [{ mark, back, note }] : []
  })
}

function readNotes(holder: HTMLElement): void {
  for (const { mark, back, note } of notesIn(holder)) {
    back.remove()
    const raised = holder.ownerDocument.createElement('sup')
    raised.dataset.footnote = (note.textContent ?? '').replace(/\s+/g, ' ').trim()
    const row = note.closest('tr')
    note.remove()
    // The notes of copied rows came in rows of their own.
    if (row && !row.contains(mark) && !row.textContent?.trim()) row.remove()
    mark.replaceWith(raised)
  }
}

/** Where letters are not raised, "160" with its first note would read "1601". */
export function bracketNotes(holder: HTMLElement): void {
  for (const { mark, back } of notesIn(holder)) {
    for (const link of [mark, back]) {
      const number = link.textContent?.trim() ?? ''
      if (/^\w+$/.test(number)) (link.querySelector('sup') ?? link).textContent = `[${number}]`
    }
  }
}

interface List {
  element: HTMLElement
  /** Items of one list say its name, and how deep they stand in it. */
  key: string
}

/** Some write the items as paragraphs, each with its sign in the text. */
function readLists(holder: HTMLElement): void {
  let open: List[] = []
  for (const item of holder.querySelectorAll<HTMLElement>('p[style*="mso-list"]')) {
    const [, name = '', level = '0'] = /mso-list:\s*(\w+)\s+level(\d)/i.exec(item.getAttribute('style') ?? '') ?? []
    const sign = item.querySelector<HTMLElement>('span[style*="mso-list"]')
    const depth = Number(level)
    if (!sign || !depth) continue
    const number = /^\s*\(?(\w+)[.)]/.exec(sign.textContent ?? '')?.[1]
    const key = `${name} ${number ? 'ol' : 'ul'}`
    if (item.previousElementSibling !== open[0]?.element) open = []
    open = open.slice(0, depth)
    if (open.length === depth && open.at(-1)?.key !== key) open.pop()
    while (open.length < depth) {
      const element = holder.ownerDocument.createElement(number ? 'ol' : 'ul')
      if (Number(number) > 1) element.setAttribute('start', String(Number(number)))
      const outer = open.at(-1)?.element
      if (!outer) item.before(element)
      else (outer.lastElementChild ?? outer.appendChild(holder.ownerDocument.createElement('li'))).append(element)
      open.push({ element, key })
    }
    sign.remove()
    const entry = holder.ownerDocument.createElement('li')
    entry.append(item)
    open.at(-1)?.element.append(entry)
  }
}

const PLAIN_GROUND = /^(?:|transparent|initial|inherit|white|#fff(?:fff)?|rgba?\(255, 255, 255.*|rgba\(.*, 0\))$/i

/** Marked words. Other pages lay grounds below their text for their own looks. */
function readMarked(holder: HTMLElement): void {
  for (const span of holder.querySelectorAll<HTMLElement>('span[style*="background"]')) {
    const { backgroundColor } = span.style
    if (PLAIN_GROUND.test(backgroundColor)) continue
    const mark = holder.ownerDocument.createElement('mark')
    mark.style.backgroundColor = backgroundColor
    mark.append(...span.childNodes)
    span.append(mark)
  }
}

const WORD_PROCESSOR = /\bmso-|docs-internal-guid|content="(?:Libre|Open)Office/i

/** The sign that our own copies bring beside the box of a task. */
const TASK_SIGN = /<span data-task-sign(?:="")?>[☑☐] <\/span>/g

/** Footnotes stay words at the end where nothing would show those of a note. */
export function readOfficeMarkup(copied: string, showsNotes = true): string {
  const html = copied.replace(TASK_SIGN, '')
  const isOffice = WORD_PROCESSOR.test(html)
  if (!isOffice && !/<font\b|\salign=|line-height|<a\b[^>]*\s(?:name=|href="[^"]*#(?:sd\w+note|_ftn|_edn))/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  if (showsNotes) readNotes(body)
  else bracketNotes(body)
  if (isOffice) {
    readLists(body)
    readMarked(body)
    // The line above the notes stays alone.
    for (const rest of body.querySelectorAll('[style*="footnote-list"]')) if (!rest.textContent?.trim()) rest.remove()
  }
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
