// The form in which values travel between page and core. Kinds survive the way: dates, typed arrays, NaN, big integers,
// maps, and what is absent as against null. What is plain already goes as ordinary JSON.

/** Text, or bytes when the value holds binary data. */
export type Packed = string | Uint8Array<ArrayBuffer>

/**
 * An answer that is JSON already, in pieces: a stored text goes to the page as it is, without being read here first.
 * Whoever makes one has to be sure that the pieces together can be read.
 */
export class ReadyJson {
  readonly pieces: readonly (string | Uint8Array)[]
  constructor(pieces: ReadyJson['pieces']) {
    this.pieces = pieces
  }
}

const tagged = '~'
const views: Record<string, new (buffer: ArrayBuffer) => ArrayBufferView> = {
  Uint8Array,
  Uint8ClampedArray,
  Int8Array,
  Uint16Array,
  Int16Array,
  Uint32Array,
  Int32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
}
type Tree = null | boolean | number | string | Tree[] | { [key: string]: Tree }

const steady = new WeakSet<Uint8Array>()
/** Promises that nobody changes them any more: they travel without being copied first, which for a long text is a picture or two. */
export function keptSteady<Bytes extends Uint8Array>(bytes: Bytes): Bytes {
  steady.add(bytes)
  return bytes
}

/** Steady bytes that lie in several pieces, and arrive as one array. */
export class SteadyPieces {
  readonly pieces: readonly Uint8Array[]
  constructor(pieces: readonly Uint8Array[]) {
    this.pieces = pieces.map(keptSteady)
  }
}

export function pack(value: unknown): Packed {
  const pieces = packPieces(value)
  return typeof pieces === 'string' ? pieces : joinBytes(pieces)
}
/** What `pack` gives, but with bytes in the pieces in which they lie. Only those that are kept steady are the sender's own. */
export function packPieces(value: unknown): string | Uint8Array<ArrayBuffer>[] {
  if (isPlain(value, 0)) return JSON.stringify(value)
  const parts: Uint8Array[] = []
  const text = tagged + JSON.stringify(toTree(value, parts, new Map()))
  if (!parts.length) return text
  const head = new TextEncoder().encode(text)
  const length = new Uint8Array(4)
  new DataView(length.buffer).setUint32(0, head.length, true)
  const pieces: Uint8Array<ArrayBuffer>[] = []
  let changing = [length, head] as Uint8Array[]
  for (const part of parts) {
    if (!steady.has(part)) {
      changing.push(part)
      continue
    }
    if (changing.length) pieces.push(joinBytes(changing))
    changing = []
    pieces.push(part as Uint8Array<ArrayBuffer>)
  }
  if (changing.length) pieces.push(joinBytes(changing))
  return pieces
}
export function joinBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

export function unpack(data: string | Uint8Array): unknown {
  if (typeof data === 'string') return data[0] === tagged ? fromTree(JSON.parse(data.slice(1)), null, []) : JSON.parse(data)
  const length = new DataView(data.buffer, data.byteOffset, data.byteLength).getUint32(0, true)
  const head = new TextDecoder().decode(data.subarray(4, 4 + length))
  return fromTree(JSON.parse(head.slice(1)), { data, at: 4 + length }, [])
}

/** Whether JSON alone brings the value over unchanged. Very deep values take the careful way, since they may be cyclic. */
function isPlain(value: unknown, depth: number): boolean {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return true
    case 'number':
      return Number.isFinite(value) && !Object.is(value, -0)
    case 'object': {
      if (value === null) return true
      if (depth > 60) return false
      if (Array.isArray(value)) {
        for (let k = 0; k < value.length; k++) if (!isPlain(value[k], depth + 1)) return false
        return true
      }
      const prototype = Object.getPrototypeOf(value)
      if (prototype !== Object.prototype && prototype !== null) return false
      for (const key of Object.keys(value)) {
        const field = (value as Record<string, unknown>)[key]
        // A field without a value is left out on the way, as it is in JSON.
        if (field !== undefined && !isPlain(field, depth + 1)) return false
      }
      return true
    }
    default:
      return false
  }
}

// Whatever is not plain becomes { $: kind, v: content }; an object with a field "$" of its own is wrapped likewise.
function toTree(value: unknown, parts: Uint8Array[], seen: Map<object, number>): Tree {
  if (value === undefined) return { $: 'absent' }
  if (typeof value === 'number')
    return Number.isFinite(value) && !Object.is(value, -0) ? value : { $: 'number', v: Object.is(value, -0) ? '-0' : `${value}` }
  if (typeof value === 'bigint') return { $: 'bigint', v: `${value}` }
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
  if (typeof value !== 'object') throw new TypeError(`A ${typeof value} cannot be sent.`)

  const known = seen.get(value)
  if (known !== undefined) return { $: 'same', v: known }
  seen.set(value, seen.size)
  const inner = (item: unknown) => toTree(item, parts, seen)
  if (Array.isArray(value)) return Array.from(value, inner)
  if (value instanceof Date) return { $: 'date', v: Number.isNaN(value.getTime()) ? null : value.getTime() }
  if (value instanceof Map) return { $: 'map', v: Array.from(value, ([key, item]) => [inner(key), inner(item)]) }
  if (value instanceof Set) return { $: 'set', v: Array.from(value, inner) }
  if (value instanceof RegExp) return { $: 'pattern', v: [value.source, value.flags] }
  if (value instanceof Error) return { $: 'error', v: value.message }
  if (value instanceof ArrayBuffer) {
    parts.push(new Uint8Array(value))
    return { $: 'buffer', v: value.byteLength }
  }
  if (value instanceof SteadyPieces) {
    for (const piece of value.pieces) parts.push(piece)
    return { $: 'view', v: ['Uint8Array', value.pieces.reduce((sum, { length }) => sum + length, 0)] }
  }
  if (ArrayBuffer.isView(value)) {
    const isSteady = value instanceof Uint8Array && steady.has(value)
    parts.push(isSteady ? value : new Uint8Array(value.buffer, value.byteOffset, value.byteLength))
    // Node's Buffer is a subclass: it arrives as the plain byte array.
    const name = Object.prototype.toString.call(value).slice(8, -1)
    return { $: 'view', v: [name, value.byteLength] }
  }
  const fields: { [key: string]: Tree } = {}
  for (const key of Object.keys(value)) {
    const field = (value as Record<string, unknown>)[key]
    if (field !== undefined) put(fields, key, inner(field))
  }
  return '$' in fields ? { $: 'fields', v: fields } : fields
}

interface Rest {
  data: Uint8Array
  at: number
}
function take(rest: Rest | null, length: unknown): ArrayBuffer {
  if (!rest || typeof length !== 'number' || rest.at + length > rest.data.length) throw new RangeError('The message is cut short.')
  rest.at += length
  // A copy, so that nobody who asks for `.buffer` sees the rest of the message.
  return new Uint8Array(rest.data.subarray(rest.at - length, rest.at)).buffer
}

// `seen` is filled in the order in which `toTree` met the containers.
function fromTree(tree: Tree, rest: Rest | null, seen: unknown[]): unknown {
  if (tree === null || typeof tree !== 'object') return tree
  const keep = <T>(made: T): T => {
    seen.push(made)
    return made
  }
  if (Array.isArray(tree)) {
    const list: unknown[] = keep([])
    for (const item of tree) list.push(fromTree(item, rest, seen))
    return list
  }
  const content = tree.v as Tree
  switch (Object.hasOwn(tree, '$') ? tree.$ : 'plain') {
    case 'absent':
      return undefined
    case 'number':
      return Number(content)
    case 'bigint':
      return BigInt(content as string)
    case 'same':
      return seen[content as number]
    case 'date':
      return keep(new Date(content === null ? Number.NaN : (content as number)))
    case 'map': {
      const map = keep(new Map())
      for (const [key, item] of content as [Tree, Tree][]) map.set(fromTree(key, rest, seen), fromTree(item, rest, seen))
      return map
    }
    case 'set': {
      const set = keep(new Set())
      for (const item of content as Tree[]) set.add(fromTree(item, rest, seen))
      return set
    }
    case 'pattern':
      return keep(new RegExp(...(content as [string, string])))
    case 'error':
      return keep(new Error(content as string))
    case 'buffer':
      return keep(take(rest, content))
    case 'view': {
      const [name, length] = content as [string, number]
      const View = (Object.hasOwn(views, name) && views[name]) || Uint8Array
      return keep(new View(take(rest, length)))
    }
    default: {
      const fields: Record<string, unknown> = keep({})
      const from = (tree.$ === 'fields' ? content : tree) as Record<string, Tree>
      for (const key of Object.keys(from)) put(fields, key, fromTree(from[key] as Tree, rest, seen))
      return fields
    }
  }
}

/** Plain assignment would turn a field named "__proto__" into the prototype, and the guard would not see it. */
function put<T>(fields: Record<string, T>, key: string, value: T): void {
  if (key === '__proto__') Object.defineProperty(fields, key, { value, enumerable: true, configurable: true, writable: true })
  else fields[key] = value
}
