// The text of the wizard: typed, pasted, or taken from a file or a document. What it knows of the text goes beyond its signs.
import { designTextOfNodes, editorJsonToDesignText } from '../../../../shared/design/interchange.ts'
import { readSource, type SourcePiece, sourcePieces, sourceText, storyOfPieces } from '../../../../shared/design/story/source.ts'
import { type DesignText, designTextStats, parsePlainText } from '../../../../shared/design/text.ts'
import { api } from '../../lib/api/index.ts'
import { formsOf } from '../../lib/pastePayload/clipboardForms.ts'
import { htmlToNodes } from '../../lib/pastePayload/htmlNodes.ts'

export interface Copy {
  text: string
  content: DesignText
  /** Null: it was typed, and its signs say everything. */
  pieces: readonly SourcePiece[] | null
}
export const NO_COPY: Copy = { text: '', content: { blocks: [] }, pieces: null }

export function copyOf(content: DesignText): Copy {
  const pieces = sourcePieces(content)
  return { text: sourceText(pieces), content, pieces: pieces.length ? pieces : null }
}

/** Kept from an earlier visit, a text has the signs of its pictures, but not the pictures. */
const PICTURE_SIGN = /^\[image(?:: .*)?\]$/gm

export function typeCopy(text: string, { pieces }: Copy): Copy {
  if (!text.trim()) return { ...NO_COPY, text }
  const next = pieces ? readSource(text, pieces) : []
  // Another text in the place of all of the old one begins with its own title.
  const isNew = !next.some((piece) => pieces?.includes(piece))
  if (isNew) return { text, content: parsePlainText(text.replace(PICTURE_SIGN, '')), pieces: null }
  return { text, content: storyOfPieces(next), pieces: next }
}

export interface Taken {
  copy?: Copy
  message?: string
}
const wordsOf = (content: DesignText) => designTextStats(content).words.toLocaleString()

/** Null where the clipboard cannot be read. */
export async function pasteCopy(): Promise<Taken | null> {
  try {
    const items = await navigator.clipboard.read()
    const textOf = async (type: string) => {
      const item = items.find(({ types }) => types.includes(type))
      return item ? (await item.getType(type)).text() : ''
    }
    const [html, text] = [await textOf('text/html'), await textOf('text/plain')]
    if (!html) {
      const count = text.match(/\S+/g)?.length ?? 0
      return { copy: typeCopy(text, NO_COPY), message: `Pasted ${count.toLocaleString()} words.` }
    }
    const forms = await formsOf({ html, text, pictures: [] })
    const nodes = forms.flatMap((form) => (form.kind === 'docNodes' ? form.value : []))
    const content = nodes.length ? designTextOfNodes(nodes) : parsePlainText(text)
    return { copy: copyOf(content), message: `Pasted ${wordsOf(content)} words with their structure.` }
  } catch (fault) {
    console.error('[design] the clipboard could not be read', fault)
    return null
  }
}

export async function importWord(): Promise<Taken> {
  const answer = await api.office.importDocx()
  if (!answer.ok) return answer.error ? { message: answer.error } : {}
  const content = designTextOfNodes(htmlToNodes(answer.html))
  return { copy: copyOf(content), message: `Imported ${wordsOf(content)} words from ${answer.fileName || 'the document'}.` }
}

export async function takeDocument({ id, title }: { id: string; title: string }): Promise<Taken> {
  const document = await api.documents.get(id)
  if (!document) return {}
  const content = editorJsonToDesignText(document.body)
  if (!content.blocks.length) return { message: 'That document has no text in it yet.' }
  return { copy: copyOf(content), message: `Pulled ${wordsOf(content)} words from “${title || 'Untitled document'}”.` }
}
