// Clipping paths of SVG as groups whose last object masks the others.
import { booleanTolerance, combineAllPaths } from '../boolean/combinePaths.ts'
import type { DrawBox, DrawMatrix, DrawNode, DrawPath } from '../doc/types.ts'
import { boxesTouch, boxHolds, grownBox, Reach } from '../geometry/boxes.ts'
import { factsOf } from '../geometry/facts.ts'
import { IDENTITY, invertMatrix, mapPoint, multiplyMatrix, translation } from '../geometry/matrix.ts'
import { pathBounds, transformPathNodes } from '../geometry/path.ts'
import { localPath } from './localPath.ts'
import { displayName } from './names.ts'
import type { SvgComputedStyle } from './styles.ts'
import type { SvgElement } from './tree.ts'
import type { SvgWalk, SvgWalkContext } from './walk.ts'

const DEEPEST = 8
const EMPTY: DrawBox = { x: 0, y: 0, w: 0, h: 0 }

export function boundsOfObjects(objects: readonly DrawNode[], box: 'bounds' | 'reach' = 'bounds'): DrawBox | undefined {
  const reach = new Reach()
  for (const object of objects) {
    const own = factsOf(object)[box]
    if (own) reach.addBox(own)
  }
  return reach.box
}

/** Only where something reaches out: a mask that cuts nothing would only stand in the way. */
export function clipToBox(importer: SvgWalk, objects: DrawNode[], path: DrawPath): DrawNode[] {
  const seen = boundsOfObjects(objects, 'reach')
  const edge = pathBounds(path)
  const isUpright = path.subpaths[0]?.nodes.every(({ x, y }, at, nodes) => {
    const next = nodes[(at + 1) % nodes.length]
    return next && (Math.abs(next.x - x) < 1e-6 || Math.abs(next.y - y) < 1e-6)
  })
  if (!seen || !edge || (isUpright && boxHolds(grownBox(edge, 0.01), seen))) return objects
  return importer.wrap([...objects, importer.clipPathObject(path)], { clip: true }, 'clipGroups')
}

/** Of the geometry, in the units that the element itself is written in. */
function ownBounds(importer: SvgWalk, element: SvgElement, context: SvgWalkContext, own: DrawMatrix): DrawBox | undefined {
  const back = invertMatrix(own)
  return back && boundsOfObjects(importer.measured(() => importer.element(element, { ...context, ctm: back, measure: true })))
}
const ownBox = (path: DrawPath, matrix: DrawMatrix): DrawBox =>
  pathBounds(transformPathNodes(path, invertMatrix(matrix) ?? IDENTITY)) ?? EMPTY

/** Nothing for a clip that is not there, or is of another kind. */
export function clip(
  importer: SvgWalk,
  element: SvgElement,
  context: SvgWalkContext,
  value: string,
  objects: DrawNode[],
  own: DrawMatrix,
): DrawNode[] {
  const target = importer.urlTarget(value, 'clip-path')
  if (!target)
    importer.note(
      'missingclip',
      '1 clipping path was missing from the file; the art was imported unclipped.',
      '{n} clipping paths were missing from the file; the art was imported unclipped.',
    )
  if (!target || target === 'external' || target.name !== 'clipPath') return objects
  const name = displayName(element)
  let known: DrawBox | undefined
  const bounds = () => {
    if (!known && element.name === 'text')
      importer.note(
        'cliptext',
        '1 text is clipped by a share of its size, which could only be estimated.',
        '{n} texts are clipped by shares of their sizes, which could only be estimated.',
      )
    known ??= ownBounds(importer, element, context, own) ?? EMPTY
    return known
  }
  let made = objects
  const seen = new Set<SvgElement>()
  for (let one: SvgElement | undefined = target; one && !seen.has(one) && seen.size < DEEPEST; ) {
    seen.add(one)
    const path = clipShape(importer, one, context, bounds)
    made = importer.wrap([...made, importer.clipPathObject(path)], { clip: true, ...(name && { name }) }, 'clipGroups')
    // A clipping path may be clipped itself, which leaves what lies in both.
    one = importer.resource(importer.styleOf(one).get('clip-path'), 'clip-path', 'clipPath')
  }
  return made
}

interface Visit {
  matrix: DrawMatrix
  parent: SvgComputedStyle
  level: number
}

function clipShape(importer: SvgWalk, clipPath: SvgElement, context: SvgWalkContext, bounds: () => DrawBox): DrawPath {
  const style = importer.styleOf(clipPath)
  const own = importer.transformOf(clipPath, style, context)
  const isOfBox = clipPath.get('clipPathUnits') === 'objectBoundingBox'
  const boxMatrix = (): DrawMatrix => {
    const { h, w, x, y } = bounds()
    return [w, 0, 0, h, x, y]
  }
  const outer = multiplyMatrix(context.ctm, own)
  const base = isOfBox ? multiplyMatrix(outer, boxMatrix()) : outer
  const paths: DrawPath[] = []

  const visit = (child: SvgElement, { level, matrix, parent }: Visit, isUsed = false): void => {
    if (!child.isSvg || level > DEEPEST || !importer.tick()) return
    const look = importer.computeStyle(child, parent)
    if (look.get('display') === 'none') return
    const moved = multiplyMatrix(matrix, importer.transformOf(child, look, context))
    if (child.name === 'use') {
      const target = importer.hrefTarget(child.link, 'clip-path')
      if (isUsed || !target || target === 'external') return
      const dx = importer.length(child.get('x'), 'x', context, look.fontSize) ?? 0
      const dy = importer.length(child.get('y'), 'y', context, look.fontSize) ?? 0
      const before = paths.length
      visit(target, { matrix: multiplyMatrix(moved, translation(dx, dy)), parent: look, level: level + 1 }, true)
      narrow(look, moved, before)
      return
    }
    const visibility = look.get('visibility')
    if (visibility === 'hidden' || visibility === 'collapse') return
    const found = localPath(importer, child, look, context)
    if (!found) return
    const path = transformPathNodes(found.path, moved)
    const before = paths.length
    paths.push(look.get('clip-rule') === 'evenodd' ? { ...path, fillRule: 'evenodd' } : path)
    narrow(look, moved, before)
  }
  /** A shape of a clipping path may be clipped by another one. */
  const narrow = (look: SvgComputedStyle, matrix: DrawMatrix, from: number) => {
    const inner = importer.resource(look.get('clip-path'), 'clip-path', 'clipPath')
    const made = paths.splice(from)
    if (!inner || inner === clipPath || context.useStack.includes(inner) || context.depth > importer.limits.maxDepth)
      return void paths.push(...made)
    for (const path of made) {
      const within = { ...context, ctm: matrix, depth: context.depth + DEEPEST, useStack: [...context.useStack, clipPath] }
      const edge = clipShape(importer, inner, within, () => ownBox(path, matrix))
      const left = combineAllPaths([path, edge], 'intersect', booleanTolerance([path, edge]))
      if (left.subpaths.length) paths.push(left)
    }
  }
  for (const child of clipPath.elements) visit(child, { matrix: base, parent: style, level: 0 })

  const [only] = paths
  if (!only) return { subpaths: [{ closed: true, nodes: Array.from({ length: 3 }, () => mapPoint(context.ctm, { x: 0, y: 0 })) }] }
  return paths.length === 1 ? only : joined(paths)
}

const MOST_UNITED = 500
/** What lies in any of them. Where they do not touch, their curves stay curves. */
function joined(paths: readonly DrawPath[]): DrawPath {
  const boxes = paths.map((path) => pathBounds(path) ?? EMPTY)
  const isMixed = paths.some(({ fillRule }) => fillRule !== paths[0]?.fillRule)
  const touches = isMixed || boxes.some((box, at) => boxes.slice(at + 1, at + MOST_UNITED).some((other) => boxesTouch(box, other)))
  if (touches && paths.length <= MOST_UNITED) return combineAllPaths(paths, 'union', booleanTolerance(paths))
  const isEvenOdd = !isMixed && paths[0]?.fillRule === 'evenodd'
  return { subpaths: paths.flatMap(({ subpaths }) => subpaths), ...(isEvenOdd && { fillRule: 'evenodd' as const }) }
}

/** Text among its shapes has no outline here. */
export const isConvertible = (importer: SvgWalk, clipPath: SvgElement): boolean =>
  !clipPath.elements.some((child) => {
    if (!child.isSvg) return false
    if (child.name !== 'use') return child.name === 'text'
    const target = importer.hrefTarget(child.link, 'clip-path')
    return target !== undefined && target !== 'external' && target.name === 'text'
  })
