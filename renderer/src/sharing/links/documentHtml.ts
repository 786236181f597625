// A document as markup, whichever its type.
import { getSchema } from '@tiptap/core'
import { DOMSerializer, type Schema } from '@tiptap/pm/model'
import { mapSnapshotHtml, sheetSnapshotHtml, slidesSnapshotHtml } from '../../../../shared/sharing/documentHtml.ts'
import { emptyTree, prepareTree, treeOfBody } from '../../lib/richText/body.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'

let schema: Schema | undefined
export function richTextHtml(body: unknown): string {
  schema ??= getSchema(buildDocEditorExtensions({ interactive: false }))
  const node = schema.nodeFromJSON(prepareTree(treeOfBody(body) ?? emptyTree(), schema))
  const place = document.createElement('div')
  place.append(DOMSerializer.fromSchema(schema).serializeFragment(node.content))
  return place.innerHTML
}

const READERS: Readonly<Record<string, (body: unknown) => string>> = {
  doc: richTextHtml,
  sheet: sheetSnapshotHtml,
  slides: slidesSnapshotHtml,
  map: mapSnapshotHtml,
}
/** Empty where a type has no markup, or the body is damaged. */
export function documentHtml(docType: string, body: unknown): string {
  try {
    return (Object.hasOwn(READERS, docType) && READERS[docType]?.(body)) || ''
  } catch (error) {
    console.error('[sharing] a document could not be written as markup:', error)
    return ''
  }
}
