// A described scene as objects of a drawing, and paths of a drawing as a scene that can be described anew.
import type { DrawAnchor, DrawBox, DrawDocV2, DrawNode, DrawPaint, DrawPath, DrawPathObject, DrawStroke } from '../doc/types.ts'
import { Reach } from '../geometry/boxes.ts'
import { factsOf, matrixOf } from '../geometry/facts.ts'
import { type IDENTITY, multiplyMatrix, strokeScale } from '../geometry/matrix.ts'
import { handleIn, handleOut, transformPathNodes } from '../geometry/path.ts'
import { type ShapeParameters, shapeKindPath } from '../geometry/shapes.ts'
import { parseSvgPathData } from '../import/pathData.ts'
import { scaleDrawNode } from '../ops/transform.ts'
import { resolvePaint } from '../render/paint.ts'
import { type DrawScene, SCENE_LIMITS, type SceneNode, type SceneProblem, type SceneShape } from './types.ts'

const NO_PAINT: DrawPaint = { type: 'none' }
const GREY = '#9ca3af'
const INK = '#1c1917'

interface SceneOptions {
  newId: (prefix: string) => string
  defaultFill?: string
}
type Extra = ShapeParameters & Pick<DrawPathObject, 'shapeKind'>

const around = (cx: number, cy: number, rx: number, ry = rx): DrawBox => ({ x: cx - rx, y: cy - ry, w: 2 * rx, h: 2 * ry })

export function sceneShapePath(shape: SceneShape, at: string, problems: SceneProblem[]): { path: DrawPath; extra: Extra } | undefined {
  switch (shape.kind) {
    case 'rect': {
      const { radius } = shape
      if (!radius) return { path: shapeKindPath('rect', shape), extra: { shapeKind: 'rect' } }
      return { path: shapeKindPath('roundRect', shape, { cornerRadius: radius }), extra: { shapeKind: 'roundRect', cornerRadius: radius } }
    }
    case 'ellipse':
      return { path: shapeKindPath('ellipse', around(shape.cx, shape.cy, shape.rx, shape.ry)), extra: { shapeKind: 'ellipse' } }
    case 'polygon': {
      const { cx, cy, r, sides } = shape
      return { path: shapeKindPath('polygon', around(cx, cy, r), { sides }), extra: { shapeKind: 'polygon', sides } }
    }
    case 'star': {
      const { cx, cy, innerRatio = 0.5, points: sides, r } = shape
      return { path: shapeKindPath('star', around(cx, cy, r), { sides, innerRatio }), extra: { shapeKind: 'star', sides, innerRatio } }
    }
    case 'line': {
      const { x1, x2, y1, y2 } = shape
      return { path: shapeKindPath('line', { x: x1, y: y1, w: x2 - x1, h: y2 - y1 }), extra: {} }
    }
    case 'path': {
      const { error, path } = parseSvgPathData(shape.d, SCENE_LIMITS.points)
      if (error !== undefined) problems.push({ at: `${at}.d`, why: `the path data is malformed (${error})` })
      else if (path.subpaths.length) return { path, extra: {} }
      else problems.push({ at: `${at}.d`, why: 'the path data drew nothing' })
      return undefined
    }
  }
}

const solid = (color: string): DrawPaint => ({ type: 'solid', color })

export function sceneNodeToPath(
  { fill, name, opacity, shape, stroke }: SceneNode,
  at: string,
  { defaultFill, newId }: SceneOptions,
  problems: SceneProblem[],
): DrawPathObject | undefined {
  const found = sceneShapePath(shape, at, problems)
  if (!found) return undefined
  const common = {
    id: newId('obj'),
    type: 'path',
    path: found.path,
    ...(name && { name }),
    ...(opacity !== undefined && { opacity }),
  } as const
  const isLine = shape.kind === 'line'
  if (isLine && !stroke) {
    const paint = solid((fill !== 'none' && fill) || defaultFill || INK)
    return { ...common, fill: NO_PAINT, stroke: { paint, width: 1, cap: 'butt', join: 'miter' } }
  }
  const paint = isLine || fill === 'none' ? NO_PAINT : solid(fill ?? defaultFill ?? GREY)
  if (paint.type === 'none' && !stroke) {
    problems.push({ at, why: 'a shape with no fill and no stroke would be invisible' })
    return undefined
  }
  return { ...common, fill: paint, ...(stroke && { stroke: { paint: solid(stroke.color), width: stroke.width } }), ...found.extra }
}

export function sceneToDrawObjects(scene: DrawScene, options: SceneOptions): { nodes: DrawNode[]; problems: SceneProblem[] } {
  const problems: SceneProblem[] = []
  const nodes = scene.items.flatMap((item, index): DrawNode[] => {
    const at = `items[${index}]`
    if (!('children' in item)) {
      const made = sceneNodeToPath(item, at, options, problems)
      return made ? [made] : []
    }
    const children = item.children
      .map((child, inner) => sceneNodeToPath(child, `${at}.children[${inner}]`, options, problems))
      .filter((child) => child !== undefined)
    return children.length ? [{ id: options.newId('grp'), type: 'group', children, ...(item.name && { name: item.name }) }] : []
  })
  return { nodes, problems }
}

/** The art keeps the place that it was drawn for; what would lie outside the artboard is made smaller and brought onto it. */
export function fitSceneObjects(objects: readonly DrawNode[], board: DrawBox): DrawNode[] {
  const reach = new Reach()
  for (const object of objects) {
    const own = factsOf(object).bounds
    if (own) reach.addBox(own)
  }
  const { box } = reach
  if (!box) return [...objects]
  const by = Math.min(1, box.w > 0 ? board.w / box.w : 1, box.h > 0 ? board.h / box.h : 1)
  const near = (from: number, size: number, whole: number) => Math.max(0, Math.min(whole - size * by, from * (by < 1 ? 0 : 1)))
  const [x, y] = [near(box.x, box.w, board.w), near(box.y, box.h, board.h)]
  return objects.map((object) => scaleDrawNode(object, by, board.x + x - box.x * by, board.y + y - box.y * by))
}

// ── back: what is selected ───────────────────────────────────────────────────
const round = (value: number): string => String(Math.round(value * 100) / 100 || 0)
const pair = ({ x, y }: { x: number; y: number }): string => `${round(x)} ${round(y)}`
const isAway = (from: DrawAnchor, handle: { x: number; y: number }): boolean => from.x !== handle.x || from.y !== handle.y

function dataOf({ subpaths }: DrawPath): { d: string; points: number } {
  let points = 0
  const parts = subpaths.flatMap(({ closed, nodes }) => {
    const [first, ...others] = nodes
    if (!first || !others.length) return []
    points += nodes.length
    const step = (from: DrawAnchor, to: DrawAnchor, isClosing: boolean) => {
      const [out, into] = [handleOut(from), handleIn(to)]
      if (isAway(from, out) || isAway(to, into)) return [`C${pair(out)} ${pair(into)} ${pair(to)}`]
      return isClosing ? [] : [`L${pair(to)}`]
    }
    const way = others.flatMap((node, at) => step(nodes[at] as DrawAnchor, node, false))
    return [`M${pair(first)}`, ...way, ...(closed ? [...step(nodes.at(-1) as DrawAnchor, first, true), 'Z'] : [])]
  })
  return { d: parts.join(' '), points }
}
function colourOf(doc: DrawDocV2, paint: DrawPaint): string | undefined {
  const plain = resolvePaint(doc, paint)
  if (plain.type === 'none') return 'none'
  const color = plain.type === 'solid' ? plain.color : plain.stops[0]?.color
  return color && /^#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.test(color) ? color.toLowerCase() : undefined
}
const strokeOf = (doc: DrawDocV2, stroke: DrawStroke | undefined): SceneNode['stroke'] => {
  const color = stroke && colourOf(doc, stroke.paint)
  return stroke && color && color !== 'none' ? { color, width: Math.min(SCENE_LIMITS.stroke, stroke.width) } : undefined
}

export function sceneNodeFromPath(doc: DrawDocV2, object: DrawPathObject): SceneNode | undefined {
  const { d, points } = dataOf(object.path)
  if (!d || points > SCENE_LIMITS.points) return undefined
  const { name, opacity } = object
  const fill = colourOf(doc, object.fill)
  const stroke = strokeOf(doc, object.stroke)
  return {
    shape: { kind: 'path', d },
    ...(name && { name: name.slice(0, SCENE_LIMITS.name) }),
    ...(fill && { fill }),
    ...(stroke && { stroke }),
    ...(opacity !== undefined && { opacity }),
  }
}

export interface SelectionScene {
  scene: DrawScene
  /** What the answer may take the place of: an object only where all of it was described. */
  replaceIds: string[]
}
/** Places are those on the artboard. */
export function selectionAsScene(doc: DrawDocV2, selection: readonly string[], board: DrawBox): SelectionScene | undefined {
  const chosen = new Set(selection)
  const items: SceneNode[] = []
  const toBoard = [1, 0, 0, 1, -board.x, -board.y] as const

  /** Ids that may go; all of it went when the answer is its own id alone. */
  const describe = (object: DrawNode, matrix: typeof IDENTITY): string[] => {
    if (object.type === 'path') {
      if (items.length >= SCENE_LIMITS.items || object.appearance) return []
      const path = transformPathNodes(object.path, matrix)
      const stroke = object.stroke && { stroke: { ...object.stroke, width: object.stroke.width * strokeScale(matrix) } }
      const node = sceneNodeFromPath(doc, { ...object, path, ...stroke })
      if (node) items.push(node)
      return node ? [object.id] : []
    }
    if (object.type !== 'group' || object.clip) return []
    const inner = multiplyMatrix(matrix, matrixOf(object))
    const parts = object.children.map((child) => ({ child, ids: describe(child, inner) }))
    const isWhole = parts.every(({ child, ids }) => ids.length === 1 && ids[0] === child.id)
    return isWhole ? [object.id] : parts.flatMap(({ ids }) => ids)
  }
  const visit = (objects: readonly DrawNode[], matrix: typeof IDENTITY): string[] =>
    objects.flatMap((object) => {
      if (chosen.has(object.id)) return describe(object, matrix)
      return object.type === 'group' ? visit(object.children, multiplyMatrix(matrix, matrixOf(object))) : []
    })
  const replaceIds = doc.layers.flatMap((layer) => (layer.kind === 'vector' ? visit(layer.objects, toBoard) : []))
  return items.length ? { scene: { name: 'Current selection', items }, replaceIds } : undefined
}
