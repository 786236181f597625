// What all who read an SVG file share: its styles and references, what was noted, and how much may still be made.
import type { DrawAssets } from '../doc/assets.ts'
import { isDrawBlend } from '../doc/colours.ts'
import type { DrawBlend, DrawBox, DrawGroup, DrawMatrix, DrawNode, DrawPathObject } from '../doc/types.ts'
import { IDENTITY, multiplyMatrix, translation } from '../geometry/matrix.ts'
import { type LengthAxis, parseShare, parseSvgLength } from './lengths.ts'
import { displayName, plainId } from './names.ts'
import { SvgImportReport } from './report.ts'
import { emptySheets, parseStyleSheet } from './sheets.ts'
import { computeStyle, INITIAL_STYLE, type SvgComputedStyle } from './styles.ts'
import { parseOrigin, parseSvgTransform } from './transforms.ts'
import type { SvgElement } from './tree.ts'

export interface SvgImportLimits {
  /** Visited, counting again what is reached by reference. */
  maxElements: number
  maxDepth: number
  /** Expansions of `use`. */
  maxUses: number
  /** Made. */
  maxNodes: number
}
export const SVG_LIMITS: SvgImportLimits = { maxElements: 200_000, maxDepth: 60, maxUses: 10_000, maxNodes: 50_000 }
/** The reader of drawings drops what lies deeper than 63. */
const DEEPEST_GROUP = 60

export interface SvgWalkContext {
  /** From the current user space into that of the drawing. */
  readonly ctm: DrawMatrix
  readonly parent: SvgComputedStyle
  /** Of the nearest viewport. */
  readonly vw: number
  readonly vh: number
  /** The root's children are at 1. */
  readonly depth: number
  /** What is just being expanded or drawn as a marker. */
  readonly useStack: readonly SvgElement[]
  /** Only geometry is wanted. */
  readonly measure?: boolean
}
export interface CommonLook {
  name?: string
  opacity?: number
  blend?: DrawBlend
  hidden?: true
}
/** What blends in such a group does so with the group alone, and nobody sees the difference. */
const NEARLY_OPAQUE = 0.9999
const blends = (object: DrawNode): boolean =>
  ('blend' in object && object.blend !== undefined) || (object.type === 'group' && object.children.some(blends))

type LinkKind = 'use' | 'gradient' | 'paint' | 'fill' | 'stroke' | 'filter' | 'mask' | 'clip-path' | 'marker'

export const written = (count: number): string => count.toLocaleString('en')

export type FallbackReason =
  'filter' | 'CSS filter' | 'mask' | 'pattern' | 'embedded HTML (foreignObject)' | 'clipping path made of text' | 'CSS clip shape'
export interface SvgFallback {
  /** The picture that stands in the drawing for it. */
  nodeId: string
  /** Written when its turn comes: each holds all that it refers to. Nothing when a browser would never be done with it. */
  markup: () => string | undefined
  box: DrawBox
  reasons: readonly FallbackReason[]
}

/** Where a paint is measured: in the object's own units, and in the drawing. */
/** Boxes are worked out when a gradient asks for them. */
export interface PaintPlace {
  /** Of the geometry in its own user space. */
  objectBox: () => DrawBox
  ctm: DrawMatrix
  /** Of the finished object. */
  target: () => DrawBox
}

/** What "context-fill" and "context-stroke" mean in a marker. */
export interface MarkerPaints {
  fill: string | undefined
  stroke: string | undefined
  style: SvgComputedStyle
  place: Pick<PaintPlace, 'objectBox' | 'ctm'>
}
export abstract class SvgWalk {
  readonly report = new SvgImportReport()
  readonly ids = new Map<string, SvgElement>()
  readonly sheets = emptySheets()
  readonly fallbacks: SvgFallback[] = []
  readonly newId: (prefix: string) => string
  readonly limits: SvgImportLimits
  /** For the older form of drawings, which has no masks: a near gradient serves better than a cut-out. */
  readonly isOlder: boolean
  assets: DrawAssets = {}
  rootW = 0
  rootH = 0
  rootFontSize = 16
  /** As large as the file is shown. */
  page = { w: 0, h: 0 }
  /** Of the element whose markers are being drawn. */
  markerPaints: MarkerPaints | undefined
  isStopped = false
  #visited = 0
  #produced = 0
  /** Above 0 while something is only measured. */
  #measuring = 0
  /** Somewhere a part takes the paints of what uses it. */
  handsPaintsOn = false
  readonly #styles = new Map<SvgElement, SvgComputedStyle>()
  readonly #levels = new WeakMap<DrawNode, number>()

  constructor({
    isOlder = false,
    limits = SVG_LIMITS,
    newId,
  }: { newId: (prefix: string) => string; limits?: SvgImportLimits; isOlder?: boolean }) {
    this.isOlder = isOlder
    this.newId = newId
    this.limits = limits
  }

  note(key: string, one: string, many = '', loss = true): void {
    if (!this.#measuring) this.report.note(key, one, many, loss)
  }
  measured<Answer>(run: () => Answer): Answer {
    this.#measuring++
    try {
      return run()
    } finally {
      this.#measuring--
    }
  }
  /** Whether one more element may be looked at, however it was reached. */
  tick(): boolean {
    if (this.isStopped) return false
    if (++this.#visited <= this.limits.maxElements) return true
    this.isStopped = true
    this.report.note('limit', `The file has more than ${written(this.limits.maxElements)} elements; the rest were not imported.`, '')
    return false
  }
  produce(): boolean {
    if (this.#measuring) return true
    if (++this.#produced <= this.limits.maxNodes) return true
    if (!this.isStopped)
      this.report.note('nodelimit', `The file makes more than ${written(this.limits.maxNodes)} objects; the rest were not imported.`, '')
    this.isStopped = true
    return false
  }

  index(root: SvgElement): void {
    const open = [root]
    for (let element = open.pop(); element; element = open.pop()) {
      const id = element.get('id')
      if (id && !this.ids.has(id)) this.ids.set(id, element)
      this.handsPaintsOn ||= element.attributes.some(({ value }) => value.includes('context-'))
      const type = element.get('type')?.trim().toLowerCase()
      if (element.isSvg && element.name === 'style' && (!type || type === 'text/css')) parseStyleSheet(this.sheets, element.text)
      open.push(...element.elements.toReversed())
    }
    for (let at = 0; at < this.sheets.imports; at++)
      this.note(
        'cssimport',
        '1 CSS @import was not followed (external files are never loaded).',
        '{n} CSS @imports were not followed (external files are never loaded).',
      )
    for (let at = 0; at < this.sheets.skippedSelectors; at++)
      this.note(
        'cssselector',
        '1 CSS rule uses a selector OmbrixDraw does not evaluate and was skipped.',
        '{n} CSS rules use selectors OmbrixDraw does not evaluate and were skipped.',
      )
  }

  hrefTarget(given: string | undefined, kind: LinkKind): SvgElement | 'external' | undefined {
    const link = given?.trim()
    if (!link) return undefined
    if (link.startsWith('#')) return this.ids.get(plainId(link.slice(1)))
    this.note(
      `external:${kind}`,
      `1 reference to an external file (${kind}) was not followed: OmbrixDraw never loads files a drawing points to.`,
      `{n} references to external files (${kind}) were not followed: OmbrixDraw never loads files a drawing points to.`,
    )
    return 'external'
  }
  urlTarget(value: string | undefined, kind: LinkKind): SvgElement | 'external' | undefined {
    const match = /^url\(\s*(["']?)([^"')]*)\1\s*\)/i.exec(value?.trim() ?? '')
    return match ? this.hrefTarget(match[2], kind) : undefined
  }
  /** The element of that name which a value points to. */
  resource(value: string | undefined, kind: LinkKind, name: string): SvgElement | undefined {
    const target = this.urlTarget(value, kind)
    return target && target !== 'external' && target.isSvg && target.name === name ? target : undefined
  }

  computeStyle(element: SvgElement, parent: SvgComputedStyle): SvgComputedStyle {
    return computeStyle(element, parent, this.sheets)
  }
  /** Of an element that is reached by reference, so with what it has from its own ancestors. */
  styleOf(element: SvgElement): SvgComputedStyle {
    const way: SvgElement[] = []
    for (let one: SvgElement | null = element; one && way.length < 512 && !this.#styles.has(one); one = one.parent) way.push(one)
    const above = way.at(-1)?.parent
    let style = (way.length ? above && this.#styles.get(above) : this.#styles.get(element)) ?? INITIAL_STYLE
    for (const one of way.toReversed()) {
      style = this.computeStyle(one, style)
      this.#styles.set(one, style)
    }
    return style
  }
  length(text: string | undefined, axis: LengthAxis, { vh, vw }: Pick<SvgWalkContext, 'vw' | 'vh'>, fontSize: number): number | undefined {
    return parseSvgLength(text, axis, { vw, vh, fontSize, rootFontSize: this.rootFontSize, page: this.page })
  }
  transformOf(element: SvgElement, style: SvgComputedStyle, viewport: Pick<SvgWalkContext, 'vw' | 'vh'>): DrawMatrix {
    const matrix = parseSvgTransform(style.get('transform') ?? element.get('transform'))
    if (matrix) {
      const { vh, vw } = viewport
      const origin = matrix === IDENTITY ? undefined : parseOrigin(style.get('transform-origin'), { vw, vh }, style.fontSize)
      if (!origin) return matrix
      const { x, y } = origin
      return multiplyMatrix(multiplyMatrix(translation(x, y), matrix), translation(-x, -y))
    }
    this.note('badtransform', '1 transform could not be read and was ignored.', '{n} transforms could not be read and were ignored.')
    return IDENTITY
  }
  tooDeep(): void {
    const { maxDepth } = this.limits
    this.note(
      'depth',
      `Content nested deeper than ${maxDepth} levels was not imported.`,
      `Content nested deeper than ${maxDepth} levels was not imported ({n} places).`,
    )
  }

  children(element: SvgElement, context: SvgWalkContext, style: SvgComputedStyle): DrawNode[] {
    const inner = { ...context, parent: style, depth: context.depth + 1 }
    const made: DrawNode[] = []
    for (const child of element.children) {
      if (this.isStopped) break
      if (typeof child !== 'string') for (const object of this.element(child, inner)) made.push(object)
    }
    return made
  }

  /** The objects themselves where no group can be made of them any more. */
  wrap(children: DrawNode[], extra: Partial<DrawGroup>, kind: 'groups' | 'clipGroups' = 'groups'): DrawNode[] {
    const level = 1 + children.reduce((deepest, child) => Math.max(deepest, this.#levels.get(child) ?? 0), 0)
    if (level > DEEPEST_GROUP) {
      this.tooDeep()
      return extra.clip ? children.slice(0, -1) : children
    }
    if (!this.produce()) return extra.clip ? children.slice(0, -1) : children
    this.report.counts[kind]++
    const group: DrawGroup = { id: this.newId('grp'), type: 'group', children, ...extra }
    this.#levels.set(group, level)
    return [group]
  }
  clipPathObject(path: DrawPathObject['path']): DrawPathObject {
    return { id: this.newId('obj'), type: 'path', name: 'Clipping path', path, fill: { type: 'none' } }
  }
  group(element: SvgElement, { measure }: SvgWalkContext, style: SvgComputedStyle, objects: DrawNode[]): DrawNode[] {
    if (!objects.length || measure) return objects
    const { hidden: _, ...look } = this.common(element, style)
    const isIsolated = style.get('isolation') === 'isolate' && look.opacity === undefined && !look.blend && objects.some(blends)
    return this.wrap(objects, isIsolated ? { ...look, opacity: NEARLY_OPAQUE } : look)
  }
  common(element: SvgElement, style: SvgComputedStyle): CommonLook {
    const look: CommonLook = {}
    const name = displayName(element)
    if (name) look.name = name
    const opacity = parseShare(style.get('opacity'), 1)
    if (opacity < 1) look.opacity = Math.round(opacity * 10_000) / 10_000
    const blend = style.get('mix-blend-mode')
    if (blend && blend !== 'normal') {
      if (isDrawBlend(blend)) look.blend = blend
      else
        this.note(
          'blend',
          `1 blend mode ("${blend.slice(0, 20)}") is not available and was imported as Normal.`,
          '{n} blend modes are not available and were imported as Normal.',
        )
    }
    const visibility = style.get('visibility')
    if (visibility === 'hidden' || visibility === 'collapse') look.hidden = true
    return look
  }

  /** The objects that an element becomes. */
  abstract element(element: SvgElement, context: SvgWalkContext): DrawNode[]
}
