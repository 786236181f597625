// Work widgets in the index of passages: those that hold words of their own.
import { isPlaceholderText } from '../../../shared/contentText/plainText.ts'
import type { WidgetTextResolvers } from '../../../shared/contentText/resolvers.ts'
import { widgetToText } from '../../../shared/contentText/widgetText.ts'
import { mentionsInWords } from '../../../shared/mentions/mentions.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { ownTaskItems } from '../../../shared/widgetContent/taskList.ts'
import { fromWidgetFileRef } from '../../../shared/widgetFiles.ts'
import { getNode } from '../../db/nodeRecords.ts'
import { widgetTrashTime } from '../../db/widgetRecords.ts'
import { getWidget } from '../../db/widgets.ts'
import { mainWidgetResolvers } from '../content/index.ts'
import { withTranscript, writeDocumentChunks } from './documents.ts'
import { type ChunkSourceInput, indexSource, removeSource, type Steps } from './store.ts'

/** Other kinds show what is found elsewhere, such as a table or a document, or have no words. */
export const INDEXED_WIDGET_KINDS: readonly string[] = [
  ...['living-doc', 'card', 'custom-block', 'field', 'agent', 'mindmap', 'diagram', 'chart'],
  ...['note', 'sticky', 'markdown', 'page', 'task-list', 'custom', 'voice-recorder', 'stat-card', 'metrics', 'location-map', 'image-gen'],
  ...['streamdeck', 'shape', 'webview', 'gdoc', 'gsheet', 'gslide', 'video'],
]
const TITLE_FROM_TEXT = 60

type Source = Pick<Widget, 'id' | 'taskId' | 'kind' | 'title' | 'content'> & { updatedAt?: number | null }

export function widgetChunkSource(widget: Source, orgId: string, resolvers: WidgetTextResolvers = {}): ChunkSourceInput | null {
  const { id, kind, taskId, content, updatedAt } = widget
  if (!INDEXED_WIDGET_KINDS.includes(kind)) return null
  // A list that shows the tasks of its desk says nothing itself.
  if (kind === 'task-list' && !ownTaskItems(content)) return null
  const read = widgetToText(widget, resolvers).text.trim()
  if (isPlaceholderText(read)) return null
  const text = mentionsInWords(withTranscript(read, kind, content))
  const title = widget.title.trim() || text.replace(/\s+/g, ' ').slice(0, TITLE_FROM_TEXT)
  return { sourceType: 'widget', sourceId: id, title, text, sourceKind: kind, roomId: taskId, orgId, updatedAt: updatedAt ?? null }
}

/** A chart is described with the figures of its table. */
const resolversFor = (kind: string): WidgetTextResolvers => {
  const { table } = kind === 'chart' ? mainWidgetResolvers() : {}
  return table ? { table } : {}
}

// Widgets of a desk in the trash keep their passages: searches leave them out, and the desk may come back.
export function* writeWidgetChunks(id: string): Steps<boolean> {
  const widget = getWidget(id)
  const desk = widget && widgetTrashTime(id) === null ? getNode(widget.taskId) : null
  const source = widget && desk ? widgetChunkSource(widget, desk.orgId, resolversFor(widget.kind)) : null
  if (source) yield* indexSource(source)
  else yield* removeSource('widget', id)
  // Off the desk, the words are found in Files.
  const file = fromWidgetFileRef(widget?.syncGroupId ?? null)
  if (file) yield* writeDocumentChunks(file)
  return source !== null
}
