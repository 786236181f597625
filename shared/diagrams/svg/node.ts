// One shape as SVG.
import { fmt } from '../numbers.ts'
import { getShape, nodeSize } from '../registry.ts'
import { line, type ShapePart, type ShapeTextBox } from '../shapes/kit.ts'
import { dashArray, esc, inkOf, isPicture, type ResolvedNodeStyle, resolveNodeStyle, tableDims } from '../styles.ts'
import type { MapNode } from '../types.ts'
import { classCompartments, type IconPlace, iconPlace, isVertical, labelBox } from './compartments.ts'
import { LINE_HEIGHT, textBlock, wrapText } from './text.ts'

/**
 * Single quotes inside, because the name is written into an attribute that uses double quotes.
 */
export const ICON_FONT = "'Material Symbols Outlined'"
/** Path data by icon name, in a square of `ICON_GRID` units, y downwards. */
export type IconOutlines = ReadonlyMap<string, string>
export const ICON_GRID = 960
/**
 * The page defines a filter under this id and the shapes refer to it, so both must use this
 * constant.
 */
export const SHADOW_ID = 'obx-shadow'

/** The attributes of one part: the canvas paints with the same. */
export function partPaint(paint: ShapePart['paint'], style: ResolvedNodeStyle): Record<string, string | number> | undefined {
  // Such a part takes up no markup at all: paths() leaves it out.
  if (paint === 'none') return undefined
  const ink = inkOf(style)
  // A dash of "none" means no outline. Inner strokes are still drawn then, as their width has a
  // floor of 1.
  const width = style.strokeDash === 'none' ? 0 : style.strokeWidth
  if (paint === 'solid') return { fill: ink }
  if (paint === 'shade') return { fill: ink, 'fill-opacity': 0.16 }
  const round = { 'stroke-linejoin': 'round' }
  if (paint === 'stroke')
    return { fill: 'none', stroke: ink, 'stroke-width': Math.max(1, 0.75 * width), 'stroke-linecap': 'round', ...round }
  // Fill and outline are independent: attributes that would have no effect are left out, and the
  // spread of a false value adds nothing.
  const outlined = width > 0 && style.stroke !== 'none'
  const dashes = outlined && dashArray(style.strokeDash, width)
  return {
    fill: style.fill,
    ...(style.fill !== 'none' && style.fillOpacity < 1 && { 'fill-opacity': style.fillOpacity }),
    ...(outlined && { stroke: style.stroke, 'stroke-width': width, ...round }),
    ...(dashes && { 'stroke-dasharray': dashes }),
  }
}

/**
 * Strings are escaped here, so callers pass them raw; escaping them beforehand would do it twice.
 * Each attribute brings its own leading space.
 */
const text = (attributes: Record<string, string | number>) =>
  Object.entries(attributes)
    .map(([name, value]) => ` ${name}="${typeof value === 'number' ? value : esc(value)}"`)
    .join('')

export function paths(parts: readonly ShapePart[], style: ResolvedNodeStyle): string {
  return parts
    .map(({ d, paint }) => {
      const attributes = partPaint(paint, style)
      return attributes ? `<path d="${d}"${text(attributes)}/>` : ''
    })
    .join('')
}

const thin = (d: string, color: string) => `<path d="${d}" fill="none" stroke="${esc(color)}" stroke-width="1"/>`

function tableText(node: MapNode, w: number, h: number, style: ResolvedNodeStyle): string {
  const { rows, cols } = tableDims(node)
  // The first row is set bold for shapes with "header" in their name, except the one whose header
  // is a column.
  const header = node.shape.includes('header') && node.shape !== 'table-header-column'
  const cell = (value: string, r: number, c: number) => {
    // Cells share the size evenly, with 3 free on the left and right: at a width of 180 and 3
    // columns, the second cell's text starts at 63 and is 54 wide.
    const box: ShapeTextBox = { x: (c * w) / cols + 3, y: (r * h) / rows, w: w / cols - 6, h: h / rows }
    return textBlock(value, box, { ...style, bold: style.bold || (header && r === 0) })
  }
  // The column count follows the longest row, so a shorter row leaves its last places empty.
  return (node.cells ?? []).flatMap((row, r) => row.map((value, c) => cell(value, r, c))).join('')
}

function widgetCard(node: MapNode, w: number, h: number, style: ResolvedNodeStyle): string {
  const ink = esc(inkOf(style))
  // The caption is a single line within 10 of either side; what does not fit is cut off.
  const [caption = ''] = wrapText(node.label || 'live work widget', w - 20, 10, 1)
  return [
    `<rect width="${w}" height="${h}" rx="10" fill="#ffffff" stroke="${ink}" stroke-width="2"/>`,
    `<rect width="${w}" height="${Math.min(26, h)}" rx="10" fill="${ink}" fill-opacity="0.16"/>`,
    `<text x="10" y="13" font-family="${esc(style.fontFamily)}" font-size="10" fill="${ink}" dominant-baseline="central">${esc(caption)}</text>`,
  ].join('')
}

/**
 * The colour goes into the markup as it is, so the caller must have escaped it.
 */
function iconSvg({ name, cx, cy, size }: IconPlace, color: string, icons?: IconOutlines): string {
  const outline = icons?.get(name)
  // Outlines are drawn from the top left corner of their grid, so the centre is moved back by half
  // the size: a size of 24 shifts by 12 and scales by 24 / 960 = 0.025.
  if (outline)
    return `<path d="${outline}" transform="translate(${fmt(cx - size / 2)} ${fmt(cy - size / 2)}) scale(${size / ICON_GRID})" fill="${color}"/>`
  // The icon font turns the written name into its glyph. Where the font is absent, the name itself
  // appears.
  return `<text x="${fmt(cx)}" y="${fmt(cy)}" font-family="${ICON_FONT}" font-size="${fmt(size)}" fill="${color}" text-anchor="middle" dominant-baseline="central">${esc(name)}</text>`
}

/** The fields of a row in a block of their own below the label, smaller and fainter, one line each. */
function fieldsBlock(
  { label, shownFields = [] }: MapNode,
  box: ShapeTextBox,
  style: ResolvedNodeStyle,
): { label: ShapeTextBox; svg: string } {
  const fontSize = Math.max(9, style.fontSize - 2)
  const [line, row] = [LINE_HEIGHT * style.fontSize, LINE_HEIGHT * fontSize]
  // The fields take their lines first and the label gets whole lines of what is left, at least
  // one. A box 100 high with three rows of 15 and label lines of 18 leaves room for 3.
  const room = Math.max(1, Math.floor((box.h - shownFields.length * row) / line))
  const height = label ? wrapText(label, Math.max(8, box.w), style.fontSize, room).length * line : 0
  // Zero when label and fields fill the box or exceed it; the block then starts at the top edge
  // and may run out below.
  const spare = Math.max(0, box.h - height - shownFields.length * row)
  const top = box.y + (style.vAlign === 'top' ? 0 : style.vAlign === 'bottom' ? spare : spare / 2)
  const anchor = { left: 'start', center: 'middle', right: 'end' }[style.textAlign]
  const x = { left: box.x + 2, center: box.x + box.w / 2, right: box.x + box.w - 2 }[style.textAlign]
  const look = `font-family="${esc(style.fontFamily)}" font-size="${fontSize}" fill="${esc(style.textColor)}" text-anchor="${anchor}" dominant-baseline="central"`
  const lines = shownFields.map(({ name, value }, at) => {
    // Line breaks and runs of spaces in a value become one space, since each field has exactly one
    // line.
    const [shown = ''] = wrapText(`${name}: ${value}`.replace(/\s+/g, ' '), Math.max(8, box.w), fontSize, 1)
    // Splits after the colon, so that name and value get different opacity: for "Price: 5" the cut
    // is at 6. If the line was shortened within the name, all of it counts as name.
    const cut = Math.min(shown.length, name.length + 1)
    const y = fmt(top + height + (at + 0.5) * row)
    return `<text x="${fmt(x)}" y="${y}" ${look}><tspan opacity="0.6">${esc(shown.slice(0, cut))}</tspan><tspan opacity="0.8">${esc(shown.slice(cut))}</tspan></text>`
  })
  // The returned box is exactly as high as the wrapped label, so the caller has to set the label
  // at its top for the fields to follow directly.
  return { label: { ...box, y: top, h: height }, svg: lines.join('') }
}

/**
 * Everything is drawn as if the shape stood at 0,0 and upright; the outer group then adds place,
 * rotation, opacity and shadow. Within it the order counts: drawing, picture, icon, then text on
 * top.
 */
export function nodeSvg(node: MapNode, themeId?: string, icons?: IconOutlines): string {
  const shape = getShape(node.shape)
  const { w, h } = nodeSize(node)
  const style = resolveNodeStyle(node, themeId)
  const { special } = shape
  const content: string[] = []
  // A widget is drawn as a card with its caption alone. Its shape's own drawing, icon and label
  // are not used.
  if (special === 'widget') content.push(widgetCard(node, w, h, style))
  else {
    const geometry = shape.draw(w, h, node)
    // Undefined for other shapes and for a class without members, which then takes the ordinary
    // label path below.
    const members =
      special === 'umlClass' || special === 'erdEntity' ? classCompartments(node, h, geometry.text, style.fontSize) : undefined
    // The dividers of the drawing would strike through the members.
    const drawn = paths(members ? geometry.parts.filter((part) => part.paint !== 'stroke') : geometry.parts, style)
    const { flipX, flipY } = node
    // Turning the sign of x alone would throw the drawing to the left of the origin, so it is
    // moved back by the width: x becomes w - x, and y likewise.
    const mirror = `translate(${flipX ? fmt(w) : 0} ${flipY ? fmt(h) : 0}) scale(${flipX ? -1 : 1} ${flipY ? -1 : 1})`
    // Only the drawing goes into the mirrored group. Picture, icon and text are added outside it
    // and stay readable.
    content.push(drawn && (flipX || flipY) ? `<g transform="${mirror}">${drawn}</g>` : drawn)
    if (special === 'image' && isPicture(node.image)) {
      content.push(`<image href="${esc(node.image)}" width="${w}" height="${h}" preserveAspectRatio="xMidYMid meet"/>`)
    }
    const icon = iconPlace(node, w, h, geometry.text)
    if (icon) content.push(iconSvg(icon, esc(inkOf(style)), icons))
    if (special === 'table') content.push(tableText(node, w, h, style))
    else if (members) {
      const plain = { ...style, fontSize: members.fontSize, bold: false, textAlign: 'left', vAlign: 'middle' } as const
      // A row gives the middle of its line, so the box reaches half a line height up and down from
      // there.
      const lineBox = (y: number): ShapeTextBox => ({
        x: 4,
        y: y - LINE_HEIGHT * members.fontSize * 0.5,
        w: w - 8,
        h: LINE_HEIGHT * members.fontSize,
      })
      // Header, dividers and rows all use the heights from classCompartments, which has already
      // dropped the lines that start below the shape. Rows marked as keys are underlined.
      content.push(
        textBlock(members.header.text, { x: 4, y: 0, w: w - 8, h: members.header.height }, { ...style, bold: true, vAlign: 'middle' }),
        thin(members.rules.map((y) => line(0, y, w, y)).join(' '), inkOf(style)),
        ...members.rows.map((row) => textBlock(row.text, lineBox(row.y), { ...plain, underline: row.key })),
      )
    } else {
      const box = labelBox(node, geometry, style)
      const bold = style.bold || special === 'umlClass' || special === 'erdEntity'
      // Turned lane names have no place for a block below them, so there the fields are left out.
      // They also need a label box to stand in.
      const fields = box && node.shownFields?.length && !isVertical(node, box) ? fieldsBlock(node, box, style) : null
      // The block has already placed the label by the style's vertical alignment; applying that
      // again would shift it against its fields.
      if (fields) content.push(textBlock(node.label, fields.label, { ...style, bold, vAlign: 'top' }), fields.svg)
      else if (box) content.push(textBlock(node.label, box, { ...style, bold }, { vertical: isVertical(node, box) }))
    }
  }
  // Written after the translation, so the pivot is the shape's own centre in its local
  // coordinates: a shape of 180 by 80 turns around 90,40 wherever it stands.
  const turn = node.rotation ? ` rotate(${node.rotation} ${fmt(w / 2)} ${fmt(h / 2)})` : ''
  const opacity = style.opacity < 1 ? ` opacity="${style.opacity}"` : ''
  const shadow = style.shadow ? ` filter="url(#${SHADOW_ID})"` : ''
  return `<g transform="translate(${fmt(node.x)} ${fmt(node.y)})${turn}"${opacity}${shadow}>${content.join('')}</g>`
}
