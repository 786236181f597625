// The elements of a parsed SVG file as a tree of our own, read once and within limits. Whatever walks over it later can neither be led
// out of the file nor change it.
export const SVG_SPACE = 'http://www.w3.org/2000/svg'
export const XHTML_SPACE = 'http://www.w3.org/1999/xhtml'
const XLINK_SPACE = 'http://www.w3.org/1999/xlink'
const XML_SPACE = 'http://www.w3.org/XML/1998/namespace'

/** As much of a parsed document as is read, so that any parser with namespaces will do. */
export interface XmlAttribute {
  readonly name: string
  readonly localName: string | null
  readonly namespaceURI: string | null
  readonly value: string
}
export interface XmlNode {
  readonly nodeType: number
  readonly nodeValue: string | null
  readonly localName?: string | null
  readonly namespaceURI?: string | null
  readonly attributes?: ArrayLike<XmlAttribute>
  readonly firstChild: XmlNode | null
  readonly nextSibling: XmlNode | null
}

export interface SvgAttribute {
  readonly name: string
  readonly space: '' | 'xlink' | 'xml' | 'other'
  readonly value: string
  /** With its prefix. */
  readonly written: string
}
const ELEMENT = 1
const TEXT = 3
const CDATA = 4

export class SvgElement {
  readonly name: string
  readonly space: string
  readonly parent: SvgElement | null
  readonly attributes: readonly SvgAttribute[]
  readonly children: (SvgElement | string)[] = []

  constructor(node: XmlNode, parent: SvgElement | null) {
    this.name = node.localName ?? ''
    this.space = node.namespaceURI ?? ''
    this.parent = parent
    this.attributes = Array.from(node.attributes ?? [], readAttribute)
  }
  get isSvg(): boolean {
    return this.space === SVG_SPACE
  }
  /** Of an attribute without a prefix. */
  get(name: string): string | undefined {
    return this.attributes.find((one) => one.space === '' && one.name === name)?.value
  }
  /** What it refers to. */
  get link(): string | undefined {
    return this.get('href') ?? this.attributes.find(({ name, space }) => space === 'xlink' && name === 'href')?.value
  }
  get elements(): SvgElement[] {
    return this.children.filter((child) => typeof child !== 'string')
  }
  get text(): string {
    return this.children.map((child) => (typeof child === 'string' ? child : '')).join('')
  }
  holds(other: SvgElement): boolean {
    for (let one: SvgElement | null = other; one; one = one.parent) if (one === this) return true
    return false
  }
}

function readAttribute({ localName, name, namespaceURI, value }: XmlAttribute): SvgAttribute {
  const space = !namespaceURI ? '' : namespaceURI === XLINK_SPACE ? 'xlink' : namespaceURI === XML_SPACE ? 'xml' : 'other'
  return { name: localName ?? name, space, value, written: name }
}

/** Goes along by itself, not by calls: a file may nest its elements thousands of levels deep. Ends silently when it is full. */
export function readTree(root: XmlNode, most: number): SvgElement {
  const top = new SvgElement(root, null)
  let count = 1
  const open: { node: XmlNode | null; element: SvgElement }[] = [{ node: root.firstChild, element: top }]
  while (open.length && count < most) {
    const last = open[open.length - 1] as (typeof open)[number]
    const { element, node } = last
    if (!node) {
      open.pop()
      continue
    }
    last.node = node.nextSibling
    if (node.nodeType === TEXT || node.nodeType === CDATA) element.children.push(node.nodeValue ?? '')
    if (node.nodeType !== ELEMENT) continue
    const child = new SvgElement(node, element)
    element.children.push(child)
    open.push({ node: node.firstChild, element: child })
    count++
  }
  return top
}
