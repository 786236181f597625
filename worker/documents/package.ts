// The parts of an office file, read as trees of markup, with what leads from one to another.
import { posix } from 'node:path'
import { parseDocument } from 'htmlparser2'
import { unpack } from './unpack.ts'

type Any = ReturnType<typeof parseDocument>['children'][number]
export type Xml = Extract<Any, { attribs: Record<string, string> }>
const isXml = (node: Any): node is Xml => 'attribs' in node

export const childrenOf = (node: Xml | undefined): Xml[] => ((node?.children ?? []) as Any[]).filter(isXml)
export const childOf = (node: Xml | undefined, ...names: string[]): Xml | undefined =>
  childrenOf(node).find(({ name }) => names.includes(name))
/** Down a path of names. */
export const at = (node: Xml | undefined, ...path: string[]): Xml | undefined =>
  path.reduce<Xml | undefined>((from, name) => childOf(from, name), node)
export const all = (node: Xml | undefined, name: string): Xml[] =>
  childrenOf(node).flatMap((child) => [...(child.name === name ? [child] : []), ...all(child, name)])
export const first = (node: Xml | undefined, name: string): Xml | undefined => all(node, name)[0]
export const textOf = (node: Xml | undefined): string =>
  ((node?.children ?? []) as Any[]).map((child) => (isXml(child) ? textOf(child) : 'data' in child ? child.data : '')).join('')
export const numberOf = (node: Xml | undefined, name: string): number | undefined => {
  const value = Number(node?.attribs[name] ?? Number.NaN)
  return Number.isFinite(value) ? value : undefined
}
export const isOn = (node: Xml | undefined, name: string): boolean => /^(?:1|true)$/.test(node?.attribs[name] ?? '')

export interface Relation {
  id: string
  /** The whole name of the part that it leads to. */
  target: string
}
export interface OfficeParts {
  names: readonly string[]
  all: Readonly<Record<string, Uint8Array>>
  bytes(name: string): Uint8Array | undefined
  root(name: string): Xml | undefined
  parse(text: string): Xml | undefined
  relations(name: string): readonly Relation[]
}

/** Some programs write "x:sheet" for "sheet" in workbooks. */
function withPlainNames(part: Uint8Array): Uint8Array {
  if (!/^[^<]*(?:<\?[^>]*>\s*)?<x:/.test(new TextDecoder().decode(part.subarray(0, 300)))) return part
  const text = new TextDecoder().decode(part)
  return new TextEncoder().encode(text.replace(/(<\/?)x:(?=\w)/g, '$1').replaceAll(' xmlns:x="', ' xmlns="'))
}

export function openParts(file: Uint8Array): OfficeParts {
  const unpacked = Object.entries(unpack(file, () => true))
  const parts = Object.fromEntries(unpacked.map(([name, part]) => [name, /^xl\/.*\.xml$/i.test(name) ? withPlainNames(part) : part]))
  const roots = new Map<string, Xml | undefined>()
  const parse = (text: string) =>
    parseDocument(text, { xmlMode: true }).children.find((node): node is Xml => isXml(node) && !node.name.startsWith('?'))
  const root = (name: string) => {
    if (!roots.has(name)) {
      const part = parts[name]
      roots.set(name, part && parse(new TextDecoder().decode(part)))
    }
    return roots.get(name)
  }
  return {
    names: Object.keys(parts),
    all: parts,
    bytes: (name) => parts[name],
    root,
    parse,
    relations(name) {
      const folder = posix.dirname(name)
      return childrenOf(root(`${folder}/_rels/${posix.basename(name)}.rels`)).map(({ attribs }) => {
        const { Id = '', Target = '' } = attribs
        return { id: Id, target: Target.startsWith('/') ? Target.slice(1) : posix.join(folder, Target) }
      })
    },
  }
}
