// Reading what a model has answered: whatever cannot be drawn is left out and told, the rest is kept.
import { isObject, parseJson } from '../../records/common.ts'
import { isNumber } from '../doc/values.ts'
import { type DrawScene, SCENE_LIMITS, type SceneGroup, type SceneNode, type SceneProblem, type SceneShape } from './types.ts'

export interface SceneRead {
  /** Null when nothing of it could be drawn. */
  scene: DrawScene | null
  problems: SceneProblem[]
}

/** Whatever stands around it: models like to explain themselves. */
export function firstJsonObject(given: string): unknown {
  const text = given.replace(/^\s*```(?:json)?\s*/i, '').replace(/\s*```\s*$/, '')
  const from = text.indexOf('{')
  let depth = 0
  let inText = false
  for (let at = from; from >= 0 && at < text.length; at++) {
    const sign = text[at]
    if (inText) {
      if (sign === '\\') at++
      else if (sign === '"') inText = false
    } else if (sign === '"') inText = true
    else if (sign === '{') depth++
    else if (sign === '}' && --depth === 0) return parseJson(text.slice(from, at + 1)) ?? null
  }
  return null
}

const nameOf = (value: unknown): string | undefined =>
  typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, SCENE_LIMITS.name).trim() || undefined : undefined

class SceneReader {
  readonly problems: SceneProblem[] = []
  taken = 0

  tell(at: string, why: string): undefined {
    this.problems.push({ at, why })
    return undefined
  }
  number(value: unknown, at: string, least = -SCENE_LIMITS.coordinate, most = SCENE_LIMITS.coordinate): number | undefined {
    if (!isNumber(value)) return this.tell(at, 'must be a finite number')
    return value < least || value > most ? this.tell(at, `must be between ${least} and ${most}`) : value
  }
  colour(value: unknown, at: string): string | undefined {
    if (value === 'none') return value
    if (typeof value !== 'string') return this.tell(at, 'must be a hex colour such as #2563eb, or "none"')
    const text = value.trim().toLowerCase()
    return /^#(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/.test(text) ? text : this.tell(at, `"${text.slice(0, 20)}" is not a hex colour`)
  }

  shape(raw: unknown, at: string): SceneShape | undefined {
    if (!isObject(raw)) return this.tell(at, 'must be an object with a "kind"')
    const { coordinate } = SCENE_LIMITS
    const read = (name: string, least?: number, most?: number) => this.number(raw[name], `${at}.${name}`, least, most)
    const all = <Name extends string>(names: readonly Name[], least?: number): Record<Name, number> | undefined => {
      const values = names.map((name) => [name, read(name, least)] as const)
      return values.every(([, value]) => value !== undefined) ? (Object.fromEntries(values) as Record<Name, number>) : undefined
    }
    switch (raw.kind) {
      case 'rect': {
        const place = all(['x', 'y'])
        const size = all(['w', 'h'], 0)
        if (!place || !size) return undefined
        if (!size.w || !size.h) return this.tell(at, 'a rectangle with no width or height would be invisible')
        const radius = raw.radius === undefined ? undefined : read('radius', 0, Math.min(size.w, size.h) / 2)
        return { kind: 'rect', ...place, ...size, ...(radius !== undefined && { radius }) }
      }
      case 'ellipse': {
        const place = all(['cx', 'cy'])
        const size = all(['rx', 'ry'], 0)
        if (!place || !size) return undefined
        return size.rx && size.ry ? { kind: 'ellipse', ...place, ...size } : this.tell(at, 'an ellipse with no radius would be invisible')
      }
      case 'polygon':
      case 'star': {
        const place = all(['cx', 'cy'])
        const r = read('r', 0, coordinate)
        const corners = read(raw.kind === 'star' ? 'points' : 'sides', 3, 200)
        if (!place || !r || corners === undefined) return undefined
        if (raw.kind === 'polygon') return { kind: 'polygon', ...place, r, sides: Math.round(corners) }
        const innerRatio = raw.innerRatio === undefined ? undefined : read('innerRatio', 0.05, 0.95)
        return { kind: 'star', ...place, r, points: Math.round(corners), ...(innerRatio !== undefined && { innerRatio }) }
      }
      case 'line': {
        const ends = all(['x1', 'y1', 'x2', 'y2'])
        if (!ends) return undefined
        const isPoint = ends.x1 === ends.x2 && ends.y1 === ends.y2
        return isPoint ? this.tell(at, 'a line from a point to itself would be invisible') : { kind: 'line', ...ends }
      }
      case 'path': {
        const { d } = raw
        if (typeof d !== 'string' || !d.trim()) return this.tell(`${at}.d`, 'must be SVG path data')
        const first = /[^\s,.\d+\-eE]/.exec(d)?.[0] ?? ''
        return /[MLHVCSQTAZ]/i.test(first) ? { kind: 'path', d } : this.tell(`${at}.d`, 'does not start with a path command')
      }
      default:
        return this.tell(`${at}.kind`, `"${String(raw.kind).slice(0, 20)}" is not a shape this app draws`)
    }
  }

  node(raw: unknown, at: string): SceneNode | undefined {
    if (!isObject(raw)) return this.tell(at, 'must be an object')
    const shape = this.shape(raw.shape, `${at}.shape`)
    if (!shape) return undefined
    this.taken++
    const fill = raw.fill === undefined ? undefined : this.colour(raw.fill, `${at}.fill`)
    const opacity = raw.opacity === undefined ? undefined : this.number(raw.opacity, `${at}.opacity`, 0, 1)
    const name = nameOf(raw.name)
    const stroke = this.#stroke(raw.stroke, `${at}.stroke`)
    return { shape, ...(name && { name }), ...(fill && { fill }), ...(stroke && { stroke }), ...(opacity !== undefined && { opacity }) }
  }
  #stroke(raw: unknown, at: string): SceneNode['stroke'] {
    if (raw === undefined) return undefined
    if (!isObject(raw)) return this.tell(at, 'must be an object with a colour and a width')
    const color = this.colour(raw.color, `${at}.color`)
    const width = this.number(raw.width, `${at}.width`, 0, SCENE_LIMITS.stroke)
    return color && color !== 'none' && width ? { color, width } : undefined
  }
  group(raw: Record<string, unknown>, children: readonly unknown[], at: string): SceneGroup | undefined {
    const kept: SceneNode[] = []
    for (const [index, child] of children.slice(0, SCENE_LIMITS.children).entries()) {
      if (this.taken >= SCENE_LIMITS.nodes) break
      const node = this.node(child, `${at}.children[${index}]`)
      if (node) kept.push(node)
    }
    const name = nameOf(raw.name)
    return kept.length ? { ...(name && { name }), children: kept } : this.tell(at, 'a group with nothing drawable in it')
  }
}

export function validateScene(raw: unknown): SceneRead {
  const reader = new SceneReader()
  const { problems } = reader
  if (!isObject(raw)) return { scene: null, problems: [{ at: '', why: 'the reply was not a JSON object' }] }
  if (!Array.isArray(raw.items)) return { scene: null, problems: [{ at: 'items', why: 'the reply has no "items" array' }] }
  if (raw.items.length > SCENE_LIMITS.items) reader.tell('items', `more than ${SCENE_LIMITS.items} items; the rest were dropped`)
  const items: DrawScene['items'] = []
  for (const [index, entry] of raw.items.slice(0, SCENE_LIMITS.items).entries()) {
    const at = `items[${index}]`
    if (isObject(entry) && Array.isArray(entry.children)) {
      const group = reader.group(entry, entry.children, at)
      if (group) items.push(group)
      continue
    }
    if (reader.taken >= SCENE_LIMITS.nodes) {
      reader.tell(at, `more than ${SCENE_LIMITS.nodes} shapes; the rest were dropped`)
      break
    }
    const node = reader.node(entry, at)
    if (node) items.push(node)
  }
  if (items.length) return { scene: { name: nameOf(raw.name) ?? 'Generated art', items }, problems }
  return { scene: null, problems: problems.length ? problems : [{ at: 'items', why: 'nothing in the reply could be drawn' }] }
}

/** Why a reply could not be used, as the end of a sentence. */
export function refusalReason([first, ...others]: readonly SceneProblem[]): string {
  if (!first) return 'The model returned nothing that could be drawn.'
  return `${first.at ? `${first.at}: ` : ''}${first.why}${others.length ? ` (and ${others.length} more)` : ''}`
}
