// Walks over the elements of an SVG file and makes objects of them. It changes nothing in the file, runs nothing and loads nothing.
import type { DrawBox, DrawMatrix, DrawNode } from '../doc/types.ts'
import { multiplyMatrix, translation } from '../geometry/matrix.ts'
import { rectanglePath, transformPathNodes } from '../geometry/path.ts'
import { boundsOfObjects, clip, clipToBox } from './clips.ts'
import { isDrawn, passesSwitch } from './elementKinds.ts'
import { fallback, unsupported } from './fallbacks.ts'
import { importImage } from './images.ts'
import type { LengthAxis } from './lengths.ts'
import { handedOn, shape } from './shapes.ts'
import type { SvgComputedStyle } from './styles.ts'
import { importText } from './texts.ts'
import { parseViewBox, viewBoxTransform } from './transforms.ts'
import type { SvgElement } from './tree.ts'

import { SvgWalk, type SvgWalkContext, written } from './walk.ts'

export class SvgImporter extends SvgWalk {
  #uses = 0

  element(element: SvgElement, context: SvgWalkContext): DrawNode[] {
    const { name } = element
    if (!element.isSvg || !this.tick()) return []
    if (context.depth > this.limits.maxDepth) {
      this.tooDeep()
      return []
    }
    if (!passesSwitch(element) || !isDrawn(name, (...told) => this.note(...told))) return []
    const style = this.computeStyle(element, context.parent)
    if (style.get('display') === 'none') return []
    const own = this.transformOf(element, style, context)
    const moved = { ...context, ctm: multiplyMatrix(context.ctm, own) }
    if (!context.measure) {
      const reasons = unsupported(this, element, style)
      if (reasons.length) return fallback(this, element, context, style, reasons)
    }
    const made = this.#dispatch(element, moved, style, context, own)
    const clipPath = style.get('clip-path')
    if (!made.length || context.measure || name === 'use' || !clipPath || clipPath === 'none') return made
    return clip(this, element, { ...moved, parent: context.parent }, clipPath, made, own)
  }
  #dispatch(element: SvgElement, moved: SvgWalkContext, style: SvgComputedStyle, context: SvgWalkContext, own: DrawMatrix): DrawNode[] {
    switch (element.name) {
      case 'a':
        this.note('link', '1 link was imported as a plain group.', '{n} links were imported as plain groups.', false)
        return this.#plainGroup(element, moved, style)
      case 'g':
        return this.#plainGroup(element, moved, style)
      case 'switch': {
        const shown = element.elements.find((child) => child.isSvg && passesSwitch(child))
        const made = shown ? this.element(shown, { ...moved, parent: style, depth: moved.depth + 1 }) : []
        const { blend, opacity } = this.common(element, style)
        return opacity === undefined && !blend ? made : this.group(element, moved, style, made)
      }
      case 'svg':
        return element.parent ? this.#nestedSvg(element, moved, style) : this.#plainGroup(element, moved, style)
      case 'use':
        return this.#use(element, context, style, own)
      case 'text':
        return importText(this, element, moved, style)
      case 'image':
        return importImage(this, element, moved, style)
      default:
        return shape(this, element, moved, style)
    }
  }
  #plainGroup(element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
    const made = this.children(element, context, style)
    const isExtra = element.attributes.some(({ value, written: name }) => name === 'i:extraneous' && value === 'self')
    return isExtra ? made : this.group(element, context, style, made)
  }

  /** What reaches out of a viewport is cut off at its edge, as browsers do. */
  #within(objects: DrawNode[], box: DrawBox, ctm: DrawMatrix, style: SvgComputedStyle, measure: boolean | undefined): DrawNode[] {
    const overflow = style.get('overflow')
    if (measure || overflow === 'visible' || overflow === 'auto') return objects
    return clipToBox(this, objects, transformPathNodes(rectanglePath(box), ctm))
  }

  #nestedSvg(element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
    const { fontSize } = style
    const x = this.length(element.get('x'), 'x', context, fontSize) ?? 0
    const y = this.length(element.get('y'), 'y', context, fontSize) ?? 0
    const w = this.length(element.get('width') ?? '100%', 'x', context, fontSize) ?? context.vw
    const h = this.length(element.get('height') ?? '100%', 'y', context, fontSize) ?? context.vh
    if (!(w > 0) || !(h > 0)) return []
    const box = { x, y, w, h }
    const made = this.#viewport(element, context, style, box)
    return this.#within(made, box, context.ctm, style, context.measure)
  }
  /** The content of an element that shows its own units in a box. */
  #viewport(element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle, box: DrawBox): DrawNode[] {
    const viewBox = parseViewBox(element.get('viewBox'))
    const inner = viewBox ? viewBoxTransform(viewBox, box, element.get('preserveAspectRatio')) : translation(box.x, box.y)
    const { w, h } = viewBox ?? box
    const shown = { ...context, ctm: multiplyMatrix(context.ctm, inner), vw: w, vh: h }
    return this.group(element, shown, style, this.children(element, shown, style))
  }

  #use(element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle, own: DrawMatrix): DrawNode[] {
    const target = this.hrefTarget(element.link, 'use')
    if (!target || target === 'external') return []
    if (context.useStack.includes(target) || target.holds(element)) {
      this.note('usecycle', '1 <use> refers to itself and was skipped.', '{n} <use> elements refer to themselves and were skipped.')
      return []
    }
    if (++this.#uses > this.limits.maxUses) {
      this.note('uselimit', `The file reuses content more than ${written(this.limits.maxUses)} times; the rest was not imported.`)
      this.isStopped = true
      return []
    }
    const { fontSize } = style
    const x = this.length(element.get('x'), 'x', context, fontSize) ?? 0
    const y = this.length(element.get('y'), 'y', context, fontSize) ?? 0
    const moved = { ...context, ctm: multiplyMatrix(context.ctm, own) }
    const inner: SvgWalkContext = {
      ...context,
      ctm: multiplyMatrix(moved.ctm, translation(x, y)),
      parent: style,
      depth: context.depth + 1,
      useStack: [...context.useStack, target],
    }
    const expand = (within: SvgWalkContext) =>
      target.isSvg && (target.name === 'symbol' || target.name === 'svg')
        ? this.#expandUse(element, target, within)
        : this.element(target, within)
    const made =
      this.handsPaintsOn && !context.measure ? this.#withPaints(style, moved.ctm, translation(x, y), expand, inner) : expand(inner)
    if (!made.length || context.measure) return made
    const { blend, name, opacity } = this.common(element, style)
    const whole =
      opacity === undefined && !blend
        ? made
        : this.wrap(made, { ...(name && { name }), ...(opacity !== undefined && { opacity }), ...(blend && { blend }) })
    const clipPath = style.get('clip-path')
    return clipPath && clipPath !== 'none' ? clip(this, element, moved, clipPath, whole, own) : whole
  }
  /** What is used may ask for the paints of the element that uses it. */
  #withPaints(
    style: SvgComputedStyle,
    ctm: DrawMatrix,
    shift: DrawMatrix,
    expand: (context: SvgWalkContext) => DrawNode[],
    inner: SvgWalkContext,
  ) {
    const before = this.markerPaints
    const objectBox = boundsOfObjects(this.measured(() => expand({ ...inner, ctm: shift, measure: true }))) ?? { x: 0, y: 0, w: 0, h: 0 }
    this.markerPaints = {
      fill: handedOn('fill', style, before),
      stroke: handedOn('stroke', style, before),
      style,
      place: { objectBox: () => objectBox, ctm },
    }
    try {
      return expand(inner)
    } finally {
      this.markerPaints = before
    }
  }
  #expandUse(element: SvgElement, target: SvgElement, context: SvgWalkContext): DrawNode[] {
    const style = this.computeStyle(target, context.parent)
    if (style.get('display') === 'none') return []
    const { fontSize } = style
    // A symbol has no size of its own unless it says so, an inner picture takes that of its element.
    const size = (name: 'width' | 'height', axis: LengthAxis, whole: number) =>
      this.length(element.get(name) ?? target.get(name) ?? '100%', axis, context, fontSize) ?? whole
    const place = (name: 'x' | 'y') => (target.name === 'svg' ? (this.length(target.get(name), name, context, fontSize) ?? 0) : 0)
    const box = { x: place('x'), y: place('y'), w: size('width', 'x', context.vw), h: size('height', 'y', context.vh) }
    if (!(box.w > 0) || !(box.h > 0)) return []
    const ctm = multiplyMatrix(context.ctm, this.transformOf(target, style, context))
    const made = this.#viewport(target, { ...context, ctm }, style, box)
    return this.#within(made, box, ctm, style, context.measure)
  }
}
