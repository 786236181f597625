import { isPlaceholderText } from '../../../shared/contentText/plainText.ts'
import { widgetToText } from '../../../shared/contentText/widgetText.ts'
import { setWidgetFileResolvers } from '../../db/widgetFiles.ts'
import { mainWidgetResolvers } from './resolvers.ts'

/** Their text begins with what they are: every list would be called "Task list". */
const INTRODUCED = new Set(['task-list', 'mindmap', 'field', 'stat-card'])

/** Widgets in Files take their titles from what they show. */
export function setWidgetResolvers(): void {
  setWidgetFileResolvers((widget) => {
    if (INTRODUCED.has(widget.kind)) return null
    const { text } = widgetToText({ ...widget, id: '', taskId: '' }, mainWidgetResolvers())
    return isPlaceholderText(text) ? null : text
  })
}
