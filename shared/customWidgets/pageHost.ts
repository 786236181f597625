// The name under which a custom widget's page is asked for. A widget that only stands in Files has a colon in its id, which no host may have.
import { fromWidgetFileRef, toWidgetFileRef } from '../widgetFiles.ts'

const FILE = 'file.'
/** A page without anything in it, which keeps a process for the next widget. */
export const EMPTY_PAGE_HOST = 'empty.page'

export function pageHostOf(widgetId: string): string {
  const fileId = fromWidgetFileRef(widgetId)
  return fileId ? FILE + fileId : widgetId
}
export const widgetIdOfHost = (host: string): string => (host.startsWith(FILE) ? toWidgetFileRef(host.slice(FILE.length)) : host)
