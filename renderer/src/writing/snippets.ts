// Pieces of a document that are kept to be used again.
import type { Editor, JSONContent } from '@tiptap/core'
import type { Snippet } from '../../../shared/records/snippet.ts'
import { api } from '../lib/api/index.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askForText } from '../lib/prompt/prompts.ts'
import { prepareTree, restoreTree } from '../lib/richText/body.ts'

const tell = (text: string, icon = 'info') => showNotice({ text, icon }, 8000)

/** Cells that were marked come without the table around them. */
const asBlocks = (nodes: JSONContent[]) => (nodes[0]?.type === 'tableRow' ? [{ type: 'table', content: nodes }] : nodes)

export async function saveSnippet(editor: Editor): Promise<void> {
  const { selection, doc } = editor.state
  if (selection.empty) return tell('Select something to save as a snippet.')
  const text = doc.textBetween(selection.from, selection.to, '\n')
  const { content = [] } = restoreTree({ type: 'doc', content: asBlocks(selection.content().content.toJSON() as JSONContent[]) })
  const name = await askForText({
    title: 'Save as snippet',
    placeholder: 'Payment terms, Pricing table, Sign-off block…',
    initial: text.trim().split('\n')[0]?.slice(0, 60) ?? '',
    confirmLabel: 'Save snippet',
  })
  if (!name?.trim()) return
  try {
    const answer = await api.snippets.create({ kind: 'doc', name: name.trim(), body: { kind: 'doc', content, text } })
    tell(
      answer.ok ? `Saved “${answer.snippet.name}”. Insert it in any document with “/snippet”.` : answer.error,
      answer.ok ? 'check_circle' : 'warning',
    )
  } catch (error) {
    console.error('[docs] a snippet could not be saved', error)
    tell('The snippet could not be saved.', 'warning')
  }
}

export const snippetWords = ({ body }: Snippet): string => (body.kind === 'doc' ? body.text.replace(/\s+/g, ' ').trim() : '')

/** A copy: later changes to the saved one do not reach it. */
export function insertSnippet(editor: Editor, { id, body }: Snippet) {
  if (body.kind !== 'doc') return
  const { content = [] } = prepareTree({ type: 'doc', content: structuredClone(body.content) as JSONContent[] }, editor.schema)
  editor.chain().focus().insertContent(content).run()
  api.snippets.recordUse(id).catch(() => undefined)
}
