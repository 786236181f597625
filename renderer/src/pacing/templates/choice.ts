// Which widgets a template takes. A section brings along what lies in it.
import { contentToPlainText } from '../../../../shared/contentText/plainText.ts'
import { markdownGist } from '../../../../shared/markdown/markdownWords.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { FILE_KINDS } from '../../../../shared/widgetContent/names.ts'
import { ownTaskItems } from '../../../../shared/widgetContent/taskList.ts'

export interface TemplateRow {
  widget: Widget
  /** The section that it lies in, when that is among the rows. */
  section: string | null
}

/** Sections with what is in them, then everything else. */
export function templateRows(widgets: readonly Widget[]): TemplateRow[] {
  const own = widgets.filter(({ archived }) => !archived)
  const sections = own.filter(({ kind }) => kind === 'section')
  const ids = new Set(sections.map(({ id }) => id))
  const isInside = ({ parentSectionId }: Widget) => parentSectionId !== null && ids.has(parentSectionId)
  return [
    ...sections.flatMap((section) => [
      { widget: section, section: null },
      ...own.filter((one) => one.parentSectionId === section.id).map((widget) => ({ widget, section: section.id })),
    ]),
    ...own.filter((one) => one.kind !== 'section' && !isInside(one)).map((widget) => ({ widget, section: null })),
  ]
}

export const isIncluded = ({ widget, section }: TemplateRow, left: ReadonlySet<string>): boolean =>
  (section !== null && !left.has(section)) || !left.has(widget.id)

const LONGEST_READ = 2000
/** Words or an address, as far as its name does not say them. What a widget stores for itself tells the user nothing. */
export function previewOf({ kind, title, content }: Widget): string {
  if (kind === 'webview') return content
  // The tasks and people of a desk stay with it; a list with tasks of its own keeps them.
  if (kind === 'task-list' && !ownTaskItems(content)) return 'Begins without tasks'
  if (kind === 'contacts') return 'Begins without people'
  // The stored file itself, or where it is kept.
  if (FILE_KINDS.has(kind) && !/^https?:/i.test(content)) return ''
  if (/^[\da-f-]{32,}$/i.test(content.trim()) || typeof (parseJson(content) ?? '') === 'object') return ''
  // Read anew at every letter of the template's name.
  const text = markdownGist(contentToPlainText(content).slice(0, LONGEST_READ)).replace(/\s+/g, ' ').trim()
  const rest = title && text.startsWith(title) ? text.slice(title.length).replace(/^[\s!?.,;:]+/, '') : text
  return rest.slice(0, 80)
}
