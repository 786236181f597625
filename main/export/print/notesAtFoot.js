// Runs in a document that is about to be printed: each footnote goes to the foot of the page that its mark stands on. `room` is what
// the margins leave of a page, in pixels. Notes without a place stay in the list at the end.
;(room) => {
  /** What the printer's rounding may take. No line is as low. */
  const SLACK = 2
  /** The least lines of a paragraph that stand together on a page, as the printer has it. */
  const TOGETHER = 2
  const list = document.querySelector('.notes')
  const marks = [...document.querySelectorAll('sup[data-note]')]
  if (!list || !marks.length) return
  const { body } = document
  body.style.width = `${Math.floor(room.width)}px`
  body.style.orphans = body.style.widows = '1'
  const pageHeight = Math.floor(room.height) - SLACK
  const texts = [...list.children]
  const listTop = list.getBoundingClientRect().top
  /** The line above the notes, and the room before them. */
  const headHeight = texts[0].getBoundingClientRect().top - listTop + 12
  const noteHeight = texts.map((text) => text.getBoundingClientRect().height)

  // What cannot be parted: lines, pictures, rows. `start` and `end` are where a page may begin and end beside it.
  const units = []
  const range = document.createRange()
  /** Headings, names of tables and their first rows: what the printer keeps with what follows. */
  const standsOver = (element) => getComputedStyle(element).breakAfter === 'avoid'
  const addBlock = (block) => {
    const { top, bottom } = block.getBoundingClientRect()
    const lines = []
    const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT)
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      if (node instanceof Element && !node.matches('img, hr, br')) continue
      range.selectNode(node)
      for (const rect of range.getClientRects()) {
        const last = lines.at(-1)
        if (!rect.height) continue
        if (last && rect.top < last.bottom - 2) {
          last.top = Math.min(last.top, rect.top)
          last.bottom = Math.max(last.bottom, rect.bottom)
        } else
          lines.push({ top: rect.top, bottom: rect.bottom, node, paragraph: node.parentElement?.closest('p, h1, h2, h3, h4, h5, h6, pre') })
      }
    }
    const mayBegin = (index) => {
      const { paragraph } = lines[index]
      const own = lines.filter((line) => line.paragraph === paragraph)
      const at = own.indexOf(lines[index])
      return at === 0 || (at >= TOGETHER && own.length - at >= TOGETHER)
    }
    const isWhole = lines.length < 2 || block.matches('.embed, hr, img')
    for (const [index, line] of (isWhole ? [{ top, bottom }] : lines).entries()) {
      const next = isWhole ? undefined : lines[index + 1]
      units.push({
        block,
        node: index ? line.node : null,
        top: line.top,
        start: index ? units.at(-1).end : top,
        end: next ? (line.bottom + next.top) / 2 : bottom,
        isHeading: standsOver(block),
        isBound: !isWhole && !mayBegin(index),
      })
    }
  }
  const addTable = (table) => {
    const head = table.tHead?.getBoundingClientRect().height ?? 0
    for (const row of table.rows) {
      const { top, bottom } = row.getBoundingClientRect()
      units.push({
        block: table,
        row: units.at(-1)?.block === table ? row : null,
        top,
        start: top,
        end: bottom,
        head,
        isHeading: row.parentElement === table.tHead || standsOver(row),
      })
    }
  }
  for (const block of body.children) {
    if (block === list) continue
    if (block instanceof HTMLTableElement) addTable(block)
    else addBlock(block)
  }
  if (!units.length) return

  // The notes of each unit, by their number.
  let at = 0
  for (const [number, mark] of marks.entries()) {
    const { top, bottom } = mark.getBoundingClientRect()
    const middle = (top + bottom) / 2
    while (at < units.length - 1 && units[at].end <= middle) at++
    units[at].notes = [...(units[at].notes ?? []), number]
  }

  const feet = []
  let first = 0
  let pageStart = units[0].start
  let notes = []
  let height = 0
  const endPage = (next) => {
    const used = units[next - 1].end - pageStart
    feet.push({ next, notes, height: pageHeight - used })
  }
  for (let index = 0; index < units.length; index++) {
    const own = units[index].notes ?? []
    const more = own.reduce((sum, number) => sum + noteHeight[number], 0)
    const wanted = more && !notes.length ? more + headHeight : more
    if (units[index].end - pageStart + height + wanted > pageHeight && index > first) {
      let next = index
      // A heading goes with what it stands over, and no line of a paragraph stays alone.
      const isBound = () => units[next].isBound || units[next - 1].isHeading
      while (next - 1 > first && isBound()) next--
      if (!isBound() && next < index) {
        const moved = units.slice(next, index).flatMap((unit) => unit.notes ?? [])
        notes = notes.filter((number) => !moved.includes(number))
      } else next = index
      endPage(next)
      first = next
      pageStart = units[next].start - (units[next].row ? units[next].head : 0)
      notes = []
      height = 0
      index = next - 1
      continue
    }
    // Longer than the page: they stay at the end.
    if (units[index].end - pageStart + height + wanted > pageHeight) continue
    notes.push(...own)
    height += wanted
  }
  if (notes.length) endPage(units.length)
  // Behind the last notes the printer finds its own way.
  while (feet.length && !feet.at(-1).notes.length) feet.pop()
  const rest = feet.length ? units[feet.at(-1).next] : units[0]
  let free = rest?.node || rest?.row ? rest.block.nextElementSibling : rest?.block
  for (; free; free = free.nextElementSibling) free.style.orphans = free.style.widows = String(TOGETHER)

  const makeFoot = ({ notes: numbers, height: rest }) => {
    const foot = document.createElement('div')
    foot.style.cssText = `position:relative;height:${Math.max(0, rest)}px;margin:0;padding:0`
    if (numbers.length) {
      const place = document.createElement('section')
      place.className = 'notes'
      place.style.cssText = `position:absolute;bottom:0;width:${body.clientWidth}px;margin:0;font-family:${getComputedStyle(body).fontFamily};font-weight:400;font-style:normal;letter-spacing:0;text-align:left;white-space:break-spaces;color:#1c1917`
      place.append(...numbers.map((number) => texts[number]))
      foot.append(place)
    }
    return foot
  }
  /** The first letter of a line, as a place in the document. */
  const startOfLine = ({ block, node, top }) => {
    if (!(node instanceof Text)) return { node, offset: 0 }
    let [low, high] = [0, node.length - 1]
    while (low < high) {
      const half = (low + high) >> 1
      range.setStart(node, half)
      range.setEnd(node, half + 1)
      const rect = range.getClientRects()[0] ?? range.getBoundingClientRect()
      if (rect.height && (rect.top + rect.bottom) / 2 < top) low = half + 1
      else high = half
    }
    if (low > 0) return { node, offset: low }
    // The first line of an item takes its mark along.
    let outer = node
    const isFirst = (one) =>
      !one.previousSibling || (one.previousElementSibling?.tagName === 'LABEL' && !one.previousElementSibling.previousSibling)
    while (outer.parentElement !== block && isFirst(outer)) outer = outer.parentElement
    return { node: outer, offset: 0 }
  }
  // All places first: each foot moves what stands below it.
  const places = feet.map((foot) => {
    const unit = units[foot.next]
    return { foot, unit, start: unit?.node ? startOfLine(unit) : null }
  })
  for (const { foot, unit, start } of places.reverse()) {
    const made = makeFoot(foot)
    if (!unit) body.insertBefore(made, list)
    else if (unit.row) {
      const row = document.createElement('tr')
      const cell = row.insertCell()
      // With more than the table has, all would get narrower.
      cell.colSpan = [...unit.block.rows[0].cells].reduce((sum, own) => sum + own.colSpan, 0)
      cell.style.cssText = 'padding:0;border:0;border-bottom:hidden'
      cell.append(made)
      unit.row.before(row)
    } else if (!start) unit.block.before(made)
    else if (start.offset) start.node.splitText(start.offset).before(made)
    else start.node.before(made)
    const place = made.firstElementChild
    if (place) place.style.left = `${body.getBoundingClientRect().left - made.getBoundingClientRect().left}px`
  }
  if (!list.children.length) list.remove()
}
