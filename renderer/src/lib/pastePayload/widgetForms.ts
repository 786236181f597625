// The content of a work widget that is kept as a file, for a copy of its own in a document or on a slide.
import { type ClipboardForm, type DocNode, form, normaliseLines, paragraphNode } from '../../../../shared/interchange/forms.ts'
import { markdownToNodes } from '../../../../shared/markdown/markdownToPage.ts'
import { api } from '../api/index.ts'
import { treeOfBody } from '../richText/body.ts'

export async function formsOfWidget(fileId: string): Promise<readonly ClipboardForm[]> {
  const { kind = '', content = '', title = '' } = (await api.widgetFiles.get(fileId)) ?? {}
  if (!content.trim()) return []
  if (kind === 'sticky') return [form('docNodes', normaliseLines(content).trim().split('\n').map(paragraphNode))]
  if (kind === 'image') return [form('image', { src: content.trim(), alt: title })]
  const nodes = kind === 'page' ? treeOfBody(content)?.content : kind === 'note' || kind === 'markdown' ? markdownToNodes(content) : null
  return nodes?.length ? [form('docNodes', nodes as DocNode[])] : []
}
