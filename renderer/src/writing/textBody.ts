// The body of a written document as hosts take it. A long text is saved every few seconds while somebody writes in it, so each of its
// blocks is put into words once and the words are kept for as long as the block lives.
import type { Node } from '@tiptap/pm/model'
import type { BodyReader, NewBody } from '../lib/documentSaver/documentSaver.ts'
import { ReadyBody } from '../lib/documentSaver/readyBody.ts'
import { type DocTree, restoreTree } from '../lib/richText/body.ts'

const encoder = new TextEncoder()
const written = new WeakMap<Node, Uint8Array>()
const [START, BETWEEN, END] = ['{"type":"doc","content":[', ',', ']}'].map((sign) => encoder.encode(sign)) as [
  Uint8Array,
  Uint8Array,
  Uint8Array,
]

export const treeOfDoc = (doc: Node): DocTree => restoreTree(doc.toJSON() as DocTree)

/** Of words as JSON, in which no half of a pair stands alone. */
function countBytes(text: string): number {
  let bytes = text.length
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code >= 0x80) bytes += code < 0x800 || (code >= 0xd800 && code < 0xe000) ? 1 : 2
  }
  return bytes
}

/** All new blocks at one go: asking for the bytes of each costs more than writing it. */
function writeBlocks(doc: Node): void {
  const blocks = doc.children.filter((block) => !written.has(block))
  const texts = blocks.map((block) => JSON.stringify(restoreTree(block.toJSON() as DocTree)))
  const bytes = encoder.encode(texts.join(''))
  let at = 0
  for (const [index, block] of blocks.entries()) {
    const end = at + countBytes(texts[index] ?? '')
    written.set(block, bytes.subarray(at, end))
    at = end
  }
}

function joined(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const part of parts) {
    all.set(part, at)
    at += part.length
  }
  return all
}

function bytesOf(doc: Node, around: Readonly<Record<string, unknown>> | null): Uint8Array<ArrayBuffer> {
  const parts: Uint8Array[] = []
  if (around) {
    const { doc: _, ...rest } = around
    const head = JSON.stringify(rest).slice(0, -1)
    parts.push(encoder.encode(`${head}${head === '{' ? '' : ','}"doc":`))
  }
  writeBlocks(doc)
  doc.forEach((block, _, index) => {
    parts.push(index ? BETWEEN : START, written.get(block) as Uint8Array)
  })
  parts.push(END)
  if (around) parts.push(encoder.encode('}'))
  return joined(parts)
}

/** `around`: what stands beside the text in its body, such as the page. `whenReady`: more of it is still to come. */
export function textBody(doc: Node, around: Readonly<Record<string, unknown>> | null, whenReady?: BodyReader['whenReady']): NewBody {
  const read: BodyReader = (takes) => {
    if (takes?.ready) return new ReadyBody(bytesOf(doc, around))
    return around ? { ...around, doc: treeOfDoc(doc) } : treeOfDoc(doc)
  }
  if (whenReady) read.whenReady = whenReady
  return read
}
