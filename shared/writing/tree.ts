// The tree of a rich text as it is stored, for readers that need no editor.

export interface TextMark {
  type: string
  attrs?: Record<string, unknown>
}
export interface TextNode {
  type?: string
  attrs?: Record<string, unknown>
  content?: TextNode[]
  marks?: TextMark[]
  text?: string
}

/** Every node in the order of reading. */
export function* walkTree(node: TextNode): Generator<TextNode> {
  yield node
  for (const child of node.content ?? []) yield* walkTree(child)
}
