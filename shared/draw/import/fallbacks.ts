// Parts that no object of a drawing can hold, such as filters and patterns: each becomes a text of its own that draws just that part, and
// later a picture.
import { isDrawImageSrc } from '../doc/assets.ts'
import type { DrawBox, DrawImage, DrawNode } from '../doc/types.ts'
import { grownBox, mapBox, Reach } from '../geometry/boxes.ts'
import { factsOf } from '../geometry/facts.ts'
import { IDENTITY, multiplyMatrix } from '../geometry/matrix.ts'
import { isConvertible } from './clips.ts'
import { drawsTooMuch } from './growth.ts'
import { isInRange, parseNumberOrPercent } from './lengths.ts'
import { displayName, plainId } from './names.ts'
import { cascadeDeclarations } from './sheets.ts'
import type { SvgComputedStyle } from './styles.ts'
import { SVG_SPACE, type SvgElement, XHTML_SPACE } from './tree.ts'
import type { FallbackReason, SvgWalk, SvgWalkContext } from './walk.ts'

const isUrl = (value: string | undefined): boolean => /^\s*url\(/i.test(value ?? '')

export function unsupported(importer: SvgWalk, element: SvgElement, style: SvgComputedStyle): FallbackReason[] {
  const reasons: FallbackReason[] = []
  const filter = style.get('filter')
  if (isUrl(filter)) {
    if (importer.resource(filter, 'filter', 'filter')) reasons.push('filter')
  } else if (filter && filter !== 'none') reasons.push('CSS filter')
  if (isUrl(style.get('mask')) && importer.resource(style.get('mask'), 'mask', 'mask')) reasons.push('mask')
  const paints = (['fill', 'stroke'] as const).filter((name) => isUrl(style.get(name)))
  // A group only hands its paints on: those of its parts that use them are looked at themselves.
  const isPainted =
    element.name !== 'g' && element.name !== 'a' && element.name !== 'svg' && element.name !== 'switch' && element.name !== 'use'
  if (isPainted && paints.some((name) => importer.resource(style.get(name), name, 'pattern'))) reasons.push('pattern')
  if (element.name === 'foreignObject') reasons.push('embedded HTML (foreignObject)')
  const clip = style.get('clip-path')
  if (clip && clip !== 'none') {
    const target = importer.resource(clip, 'clip-path', 'clipPath')
    if (target && !isConvertible(importer, target)) reasons.push('clipping path made of text')
    else if (!isUrl(clip)) reasons.push('CSS clip shape')
  }
  return reasons
}

function filterRegion(importer: SvgWalk, filter: SvgElement, box: DrawBox, context: SvgWalkContext): DrawBox | undefined {
  const length = (name: string, axis: 'x' | 'y') => importer.length(filter.get(name), axis, context, 16)
  if (filter.get('filterUnits') === 'userSpaceOnUse') {
    const x = filter.get('x') === undefined ? box.x - 0.1 * box.w : (length('x', 'x') ?? 0)
    const y = filter.get('y') === undefined ? box.y - 0.1 * box.h : (length('y', 'y') ?? 0)
    const [w, h] = [length('width', 'x') ?? 1.2 * box.w, length('height', 'y') ?? 1.2 * box.h]
    return w > 0 && h > 0 ? { x, y, w, h } : undefined
  }
  const share = (name: string, otherwise: number) => parseNumberOrPercent(filter.get(name)) ?? otherwise
  const [w, h] = [share('width', 1.2), share('height', 1.2)]
  if (!(w > 0) || !(h > 0)) return undefined
  return { x: box.x + share('x', -0.1) * box.w, y: box.y + share('y', -0.1) * box.h, w: w * box.w, h: h * box.h }
}

/** On whole units, where the pixels of a picture meet those of the drawing; small drawings are measured in parts of one. */
function onWholeUnits(box: DrawBox): DrawBox {
  if (box.w < 16 || box.h < 16) return box
  const near = (value: number, round: (value: number) => number) =>
    Math.abs(value - Math.round(value)) < 1e-6 ? Math.round(value) : round(value)
  const [x, y] = [near(box.x, Math.floor), near(box.y, Math.floor)]
  return { x, y, w: near(box.x + box.w, Math.ceil) - x, h: near(box.y + box.h, Math.ceil) - y }
}

export function fallback(
  importer: SvgWalk,
  element: SvgElement,
  context: SvgWalkContext,
  style: SvgComputedStyle,
  reasons: readonly FallbackReason[],
): DrawNode[] {
  const size = (name: string, axis: 'x' | 'y') => importer.length(element.get(name), axis, context, style.fontSize) ?? 0
  const measured = importer.measured(() => importer.element(element, { ...context, ctm: IDENTITY, measure: true }))
  // A pattern is no paint that could be measured.
  const isPatterned = importer.resource(style.get('stroke'), 'stroke', 'pattern') !== undefined
  const patternStroke = isPatterned ? (importer.length(style.get('stroke-width'), 'other', context, style.fontSize) ?? 1) : 0
  const geometry = new Reach()
  const painted = new Reach()
  for (const object of measured) {
    const own = factsOf(object).bounds
    if (!own) continue
    geometry.addBox(own)
    const width = 'stroke' in object ? (object.stroke?.width ?? 0) : 0
    painted.addBox(grownBox(own, Math.max(width, patternStroke)))
  }
  const isHtml = element.name === 'foreignObject'
  const own = isHtml ? { x: size('x', 'x'), y: size('y', 'y'), w: size('width', 'x'), h: size('height', 'y') } : geometry.box
  const filter = importer.resource(style.get('filter'), 'filter', 'filter')
  // A filter may paint where nothing is.
  const start = own ?? (filter ? { x: 0, y: 0, w: 0, h: 0 } : undefined)
  if (!start || (!(start.w > 0) && !(start.h > 0) && !filter && !painted.box)) return []
  const region = filter && filterRegion(importer, filter, start, context)
  const whole = region ?? (isHtml ? start : (painted.box ?? start))
  // Shapes are measured with their own transform, embedded markup says its size without it.
  const matrix = isHtml ? multiplyMatrix(context.ctm, importer.transformOf(element, style, context)) : context.ctm
  const box = onWholeUnits(mapBox(matrix, whole))
  if (!(box.w > 0) || !(box.h > 0) || !isInRange(box.x, box.y, box.w, box.h) || !importer.produce()) return []
  const nodeId = importer.newId('img')
  importer.fallbacks.push({ nodeId, markup: () => standalone(importer, element, context, box), box, reasons })
  for (const reason of reasons) importer.report.raster(reason)
  importer.report.counts.images++
  const { blend } = importer.common(element, style)
  const name = displayName(element) ?? `Rasterised ${reasons[0]}`
  return [{ id: nodeId, type: 'image', ...box, assetId: '', name, ...(blend && { blend }) } satisfies DrawImage]
}

// ── the text of one part ─────────────────────────────────────────────────────
const MOST_REFERENCES = 512
const DEEPEST = 64
const MOST_CHILDREN = 100_000
/** Whatever could run, load or lead somewhere; animations can change an address after it was looked at. */
const DENIED: ReadonlySet<string> = new Set([
  ...['script', 'style', 'link', 'base', 'meta', 'iframe', 'frame', 'frameset', 'object', 'embed', 'applet', 'portal'],
  ...['audio', 'video', 'source', 'track', 'form', 'input', 'button', 'select', 'textarea', 'option', 'canvas', 'template', 'slot'],
  ...['animate', 'animatemotion', 'animatetransform', 'animatecolor', 'set', 'discard', 'handler', 'listener'],
])
const escaped = (text: string): string =>
  text
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no such character may stand in a file of this kind
    .replace(/[\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]/g, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
const short = (value: number): string => String(Math.round(value * 1e6) / 1e6 || 0)

/** Refers to nothing outside the file. A backslash could write any function in other letters. */
export function isSafeValue(value: string): boolean {
  if (/[\\<>{}]|\/\*|javascript:|vbscript:|data:text|expression\(|@import/i.test(value)) return false
  if (/(?:image|image-set|src|element|cross-fade|paint|attr|env|var)\(/i.test(value)) return false
  return [...value.matchAll(/url\(\s*(["']?)\s*([^"')]?)/gi)].every(([, , start]) => start === '#')
}

type Collect = (id: string) => void
function collectUrls(value: string, collect: Collect): void {
  for (const [, , id = ''] of value.matchAll(/url\(\s*(["']?)\s*#([^"')]+?)\s*\1\s*\)/gi)) collect(plainId(id))
}

function writtenAttributes(element: SvgElement, collect: Collect): string {
  let text = ''
  for (const { name, space, value } of element.attributes) {
    const isLink = /^(?:href|src)$/i.test(name)
    if (space === 'xml' && name === 'space') text += ` xml:space="${escaped(value)}"`
    if (space === 'other' || space === 'xml' || (space === 'xlink' && !isLink)) continue
    if (/^on/i.test(name) || name === 'style' || name === 'class' || name === 'xmlns' || !/^[A-Za-z_][\w.-]*$/.test(name)) continue
    if (isLink) {
      const target = value.trim()
      if (target.startsWith('#')) collect(plainId(target.slice(1)))
      else if (!isDrawImageSrc(target)) continue
      text += ` href="${escaped(target)}"`
      continue
    }
    if (/javascript:|vbscript:|data:text|expression\(/i.test(value)) continue
    if (/url\(/i.test(value)) {
      if (!isSafeValue(value)) continue
      collectUrls(value, collect)
    }
    text += ` ${name}="${escaped(value)}"`
  }
  return text
}
const PROPERTY = /^-?[a-z][a-z\d-]*$/

function serialize(importer: SvgWalk, element: SvgElement, collect: Collect, depth = 0): string {
  const { space } = element
  // The file itself as a part: its size and place are those of the drawing around it.
  const name = element.parent ? element.name : 'g'
  if (depth > DEEPEST || !/^[A-Za-z][\w.-]*$/.test(name) || DENIED.has(name.toLowerCase())) return ''
  if (space !== SVG_SPACE && space !== XHTML_SPACE) return ''
  const styles = [...cascadeDeclarations(element, importer.sheets)].filter(([prop, value]) => PROPERTY.test(prop) && isSafeValue(value))
  for (const [, value] of styles) collectUrls(value, collect)
  const style = styles.length ? ` style="${escaped(styles.map(([prop, value]) => `${prop}:${value}`).join(';'))}"` : ''
  const isFirstHtml = space === XHTML_SPACE && element.parent?.space !== XHTML_SPACE
  const isBackInSvg = space === SVG_SPACE && element.parent?.space === XHTML_SPACE
  const declared = isFirstHtml ? ` xmlns="${XHTML_SPACE}"` : isBackInSvg ? ` xmlns="${SVG_SPACE}"` : ''
  const content = element.children
    .slice(0, MOST_CHILDREN)
    .map((child) => (typeof child === 'string' ? escaped(child) : serialize(importer, child, collect, depth + 1)))
  return `<${name}${declared}${writtenAttributes(element, collect)}${style}>${content.join('')}</${name}>`
}

/** What the content of an element begins with, as a style. */
function inheritedStyle(style: SvgComputedStyle): string {
  const items = [...style.inherited].filter(([, value]) => isSafeValue(value)).map(([prop, value]) => `${prop}:${value}`)
  if (style.fontSize !== 16) items.push(`font-size:${short(style.fontSize)}px`)
  return items.length ? ` style="${escaped(items.join(';'))}"` : ''
}

function standalone(importer: SvgWalk, element: SvgElement, { ctm, parent, vh, vw }: SvgWalkContext, box: DrawBox): string | undefined {
  const wanted: SvgElement[] = []
  const collect: Collect = (id) => {
    const found = importer.ids.get(id)
    if (found && !element.holds(found) && !wanted.includes(found) && wanted.length < MOST_REFERENCES) wanted.push(found)
  }
  const own = serialize(importer, element, collect)
  for (const [, value] of parent.inherited) collectUrls(value, collect)
  const defs: string[] = []
  // The list grows while it is written: what is referred to may refer to more.
  for (let at = 0; at < wanted.length; at++) {
    const one = wanted[at] as SvgElement
    const text = serialize(importer, one, collect)
    const around = one.parent ? inheritedStyle(importer.styleOf(one.parent)) : ''
    defs.push(around ? `<g${around}>${text}</g>` : text)
  }
  const { h, w, x, y } = box
  const size = `width="${short(w)}" height="${short(h)}" viewBox="${[x, y, w, h].map(short).join(' ')}"`
  const definitions = defs.length ? `<defs>${defs.join('')}</defs>` : ''
  // Shares of the viewport mean the one that the part stood in.
  const viewport = `<svg width="${short(vw)}" height="${short(vh)}" viewBox="0 0 ${short(vw)} ${short(vh)}" overflow="visible">`
  const matrix = ctm.map((value) => String(value)).join(' ')
  const svg = `<svg xmlns="${SVG_SPACE}" xmlns:xlink="http://www.w3.org/1999/xlink" ${size}><g transform="matrix(${matrix})"${inheritedStyle(parent)}>${viewport}${definitions}${own}</svg></g></svg>`
  return drawsTooMuch(svg) ? undefined : svg
}
