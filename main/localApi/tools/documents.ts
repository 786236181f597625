// The documents of the office.
import type { DocumentMeta } from '../../../shared/records/document.ts'
import { str } from '../mcp/arguments.ts'
import { REFUSED, resolveDesk } from '../mcp/checks.ts'
import { creatingTool, editingTool, listArgument, number, offset, readTool, string } from '../mcp/defineTool.ts'
import { bodyArguments, CREATABLE_DOC_TYPES, docBodyFor } from '../mcp/documentBodies.ts'
import { page, text, toolError, written } from '../mcp/results.ts'
import { day, documentToText, iso } from '../mcp/texts.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lists, reads, creates and edits office documents as text. Creating and editing both have
 * docBodyFor build the body from the arguments that suit the document's type, and they write after
 * it has succeeded, so a bad body changes nothing. A new document can also be put on a desk,
 * through a widget that holds its id. Documents that belong to a widget, designs and drawings can
 * be renamed here, but their bodies are turned away.
 */
const NO_DOCUMENT = 'No document with that id.'
/**
 * A widget's file is shown with its kind, such as "widget:table", or "widget:?" when the kind is
 * not known. Other documents show their plain docType.
 */
const typeOf = ({ docType, widgetKind }: Pick<DocumentMeta, 'docType' | 'widgetKind'>) =>
  docType === 'widget' ? `widget:${widgetKind ?? '?'}` : docType

const listDocuments = readTool({
  name: 'ombrix_list_documents',
  title: 'List documents',
  description: 'List documents (docs, sheets, slides, maps, designs) with ids and last-edited dates. Read-only.',
  input: {
    docType: string('Filter: doc | sheet | slides | map | design | draw | widget (work widget files: tables, task lists, stickies…).'),
    limit: number('Max rows (default 100).'),
    offset,
  },
  run(args, deps) {
    const docType = str(args.docType)
    // Without a filter the whole list passes. The comparison is exact and uses the stored docType,
    // so "widget" finds the widget files while "widget:table", the form shown in the list, finds
    // none.
    const documents = deps.listDocuments().filter((one) => !docType || one.docType === docType)
    if (!documents.length) return text('No documents yet.')
    const line = (one: DocumentMeta) => `${one.id} · ${typeOf(one)} · ${one.title} · edited ${day(one.updatedAt)}`
    return text(page(documents, args, { usual: 100, most: 500, line }))
  },
})

const readDocument = readTool({
  name: 'ombrix_read_document',
  title: 'Read a document',
  description: 'Read a document as text: a doc as prose, a sheet as tab-separated rows per tab, slides as headings and bullets. Read-only.',
  input: { id: string('The document id (from ombrix_list_documents or ombrix_search).') },
  required: ['id'],
  run(args, deps) {
    const document = deps.getDocument(str(args.id))
    if (!document) return toolError(NO_DOCUMENT)
    const { id, title, docType, updatedAt } = document
    // A document without text says "(empty)", so the reader can tell it from an answer that was
    // cut off.
    return text(`# ${title}\n(${docType} · id ${id} · edited ${iso(updatedAt)})\n\n${documentToText(document, deps) || '(empty)'}`)
  },
})

const createDocument = creatingTool({
  name: 'ombrix_create_document',
  title: 'Create a document',
  description:
    'Create a OmbrixOffice document. docType "doc" (default) takes markdown; "sheet" takes columns + rows; "slides" takes an array of { title, bullets, notes }; "map" (OmbrixDiagrams) takes nodes + edges. "design" and "draw" are created EMPTY for the person to work in — their content is geometry, and inventing shapes from a prompt makes a file that opens to nonsense.',
  input: {
    title: string('Document title.'),
    docType: string('doc (default) | sheet | slides | map | design | draw'),
    markdown: string('For docType "doc": the body as markdown.'),
    columns: listArgument(string(), 'For "sheet": column headings.'),
    rows: listArgument(bodyArguments.row, 'For "sheet": rows, each an array of cell strings.'),
    tabName: string('For "sheet": the tab name (default "Sheet 1").'),
    slides: listArgument(bodyArguments.slide, 'For "slides": [{ title, bullets?: string[], notes? }].'),
    nodes: listArgument(string(), 'For "map": shape labels.'),
    edges: listArgument(bodyArguments.edge, 'For "map": [{ from, to, label? }] using the node labels.'),
    deskId: string('Desk to file it on (optional). Without this it lives in Documents only.'),
  },
  required: ['title'],
  run(args, deps) {
    const title = str(args.title)
    if (!title) return toolError('ombrix_create_document needs a title.')
    // A missing docType means "doc". The asked word is kept apart from the matched one so that the
    // error can repeat it.
    const asked = str(args.docType) || 'doc'
    // find returns the list's own entry, so from here docType has the narrow type of the known
    // ones and is no longer just any string.
    const docType = CREATABLE_DOC_TYPES.find((known) => known === asked)
    if (!docType) return toolError(`Unknown docType "${asked}". Use one of ${CREATABLE_DOC_TYPES.join(', ')}.`)
    // Desk and body are both settled before anything is created. A wrong deskId or a body that
    // cannot be built therefore leaves no document behind.
    const desk = resolveDesk(deps, args.deskId)
    if ('error' in desk) return toolError(desk.error)
    const built = docBodyFor(docType, args, deps.markdownToDoc)
    if ('error' in built) return toolError(built.error)
    const { id } = deps.createDocument({ docType, title, body: built.body })
    // The document has to come first, because the widget on the desk stores its id as content.
    // Without a desk no widget is made.
    if (desk.id) deps.createWidget({ taskId: desk.id, kind: docType, title, content: id })
    const isBlank = docType === 'design' || docType === 'draw'
    // Sentences that do not apply are false or empty here and are filtered out below, so the
    // joined reply has no stray spaces.
    const said = [`Created ${docType} ${id}: ${title}.`, isBlank && 'It is empty, ready to work in.', desk.id && 'It is on the desk.']
    return written(id, said.filter((part) => part).join(' '))
  },
})

/** Rows, a tab's name or edges alone do not say what the whole new body is. */
const BODY_KEYS = ['markdown', 'columns', 'slides', 'nodes']

const updateDocument = editingTool({
  name: 'ombrix_update_document',
  title: 'Edit a document',
  description:
    "Change a document's title, and/or replace its body. The body fields are the same as ombrix_create_document and depend on the type: markdown for a doc, columns+rows for a sheet, slides for a deck, nodes+edges for a map. Replacing a body REPLACES it — read the document first if you mean to revise rather than overwrite. Designs and drawings can be renamed but not rewritten.",
  input: {
    id: string('The document id.'),
    title: string(),
    markdown: string('For a doc: the new body. Replaces it.'),
    columns: listArgument(string(), 'For a sheet: new column headings.'),
    rows: listArgument(bodyArguments.row, 'For a sheet: new rows.'),
    tabName: string(),
    slides: listArgument(bodyArguments.slide, 'For slides: the new deck.'),
    nodes: listArgument(string(), 'For a map: new shape labels.'),
    edges: listArgument(bodyArguments.edge, 'For a map: new connections.'),
  },
  required: ['id'],
  run(args, deps) {
    const document = deps.getDocument(str(args.id))
    if (!document) return toolError(NO_DOCUMENT)
    const { id, docType } = document
    const patch: { title?: string; body?: unknown } = {}
    // Changes gather in the patch and are written in one go near the end, so an error on the way,
    // for instance over the body, also leaves the title as it was.
    if ('title' in args) patch.title = str(args.title)
    if (patch.title === '') return toolError('title cannot be emptied.')
    // A call without one of these keys skips the whole block, which is why a widget file, design
    // or drawing can still be renamed.
    if (BODY_KEYS.some((key) => key in args)) {
      // These two types are answered first, each with the way its content can be changed, before
      // any body is built.
      if (docType === 'widget')
        return toolError(
          `"${document.title}" is a work widget file — change it with ombrix_update_widget_file, which keeps every desk copy in sync.`,
        )
      if (docType === 'design' || docType === 'draw')
        return toolError(
          `"${document.title}" is a ${docType} — its content is geometry, which cannot be rewritten from here. Rename it, or edit it in Ombrix.`,
        )
      // A body that is not of the document's own type would empty it.
      const fits = docType === 'doc' ? 'markdown' in args : docType !== 'map' || 'nodes' in args
      // A doc has to bring markdown and a map has to bring nodes; the other types go straight to
      // docBodyFor. A map sent with just markdown does not fit, so the caller reads that nodes are
      // needed and the stored map stays as it is.
      const built = fits ? docBodyFor(docType, args, deps.markdownToDoc) : { error: nothingFor(docType) }
      if ('error' in built) return toolError(built.error)
      patch.body = built.body
    }
    // Says more than the usual message, since which arguments count as content depends on the
    // type.
    if (!Object.keys(patch).length) return toolError('Nothing to change — pass title, or body content for this document type.')
    const updated = deps.updateDocument(id, patch)
    if (!updated) return toolError(REFUSED)
    // The body is undefined unless the block above has set it, so the note about replacing appears
    // just when that happened.
    return written(id, `Updated document ${id}: ${updated.title}${patch.body === undefined ? '' : ' (body replaced)'}`)
  },
})
/**
 * Reached for a doc or a map alone, as the other types always fit. It may stand below the tool
 * that uses it because run is called after the module has loaded.
 */
const nothingFor = (docType: string) =>
  docType === 'doc' ? 'A doc needs "markdown": its new text.' : 'A map needs "nodes": an array of shape labels.'

export const documentTools: readonly McpTool[] = [listDocuments, readDocument, createDocument, updateDocument]
