// What a live part of a text is called, for places where only its name can stand.
import { fromWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { getDocument } from '../../db/documents.ts'
import { getSnippet } from '../../db/snippets.ts'
import { getWidgetFile } from '../../db/widgetFiles.ts'
import { getWidget } from '../../db/widgets.ts'

const DOCUMENT = 'doc:'

export const EMBEDS = { 'data-widget-embed': 'Work widget', 'data-office-embed': 'Document', 'data-snippet-embed': 'Snippet' } as const
export type EmbedMark = keyof typeof EMBEDS

function titleOf(mark: EmbedMark, id: string): string | undefined {
  if (mark === 'data-snippet-embed') return getSnippet(id)?.name
  if (mark === 'data-office-embed') return getDocument(id)?.title
  if (id.startsWith(DOCUMENT)) return getDocument(id.slice(DOCUMENT.length))?.title
  const fileId = fromWidgetFileRef(id)
  return (fileId ? getWidgetFile(fileId) : getWidget(id))?.title
}

export const embedName = (mark: EmbedMark, id: string): string => titleOf(mark, id)?.trim() || EMBEDS[mark]
