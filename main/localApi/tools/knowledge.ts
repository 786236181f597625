// The knowledge entries.
import type { KnowledgeEntry } from '../../../shared/records/knowledge.ts'
import { commaTexts, num, str } from '../mcp/arguments.ts'
import { NOTHING_TO_CHANGE } from '../mcp/checks.ts'
import { creatingTool, editingTool, number, offset, readTool, string } from '../mcp/defineTool.ts'
import { capText, page, text, toolError, written } from '../mcp/results.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lists, searches, adds and edits knowledge entries. Lists and search results share one row format
 * and one set of page limits, and rows carry a short preview in place of the whole body. Edits
 * collect the passed fields in a patch and leave it to the update itself to find out whether the
 * entry exists.
 */
const PREVIEW = 240
/**
 * Shared by the search and by page, so that both work with the same default and the same upper
 * bound.
 */
const PAGE = { usual: 30, most: 200 } as const

function entryLine({ id, title, body, tags, pinned }: KnowledgeEntry): string {
  const head = `${id} · ${pinned ? '📌 ' : ''}${title}${tags.length ? ` · tags=${tags.join(',')}` : ''}`
  // Line breaks and runs of spaces shrink to one space before the cut. The preview so stays on its
  // one indented line, and its 240 characters are not spent on blanks.
  return `${head}\n    ${capText(body.replace(/\s+/g, ' ').trim(), PREVIEW, '…')}`
}

const listKnowledge = readTool({
  name: 'ombrix_list_knowledge',
  title: 'List knowledge',
  description: 'List OmbrixBrain knowledge entries (pinned first) with ids, tags and a body preview. Read-only.',
  input: { query: string('Optional search; omit to list the most recent.'), limit: number('Max rows (default 30).'), offset },
  run(args, deps) {
    const query = str(args.query)
    // A search is handed the limit itself, while the plain list comes back whole and is cut by
    // page.
    const entries = query ? deps.searchKnowledge(query, num(args.limit, PAGE.usual, 1, PAGE.most)) : deps.listKnowledge()
    if (!entries.length) return text(query ? `No knowledge matches "${query}".` : 'No knowledge entries yet.')
    return text(page(entries, args, { ...PAGE, line: entryLine }))
  },
})

const createKnowledge = creatingTool({
  name: 'ombrix_create_knowledge',
  title: 'Add knowledge',
  description: 'Add an entry to OmbrixBrain knowledge (title + body, optional tags).',
  input: {
    title: string('Entry title.'),
    body: string('Entry body (plain text or markdown).'),
    tags: string('Comma-separated tags (optional).'),
  },
  required: ['title', 'body'],
  run(args, deps) {
    const title = str(args.title)
    const body = str(args.body)
    // An entry needs both parts when it is made; an edit may empty the body later, but not the
    // title.
    if (!title || !body) return toolError('ombrix_create_knowledge needs a title and a body.')
    const { id } = deps.createKnowledge({ title, body, tags: commaTexts(args.tags) })
    return written(id, `Created knowledge entry ${id}: ${title}`)
  },
})

const updateKnowledge = editingTool({
  name: 'ombrix_update_knowledge',
  title: 'Edit a knowledge entry',
  description: "Change a OmbrixBrain entry's title, body or tags. Only what you pass changes.",
  input: {
    id: string('The entry id.'),
    title: string(),
    body: string('New body. Replaces the old one.'),
    tags: string('Comma-separated. Replaces the tag list.'),
  },
  required: ['id'],
  run(args, deps) {
    const id = str(args.id)
    if (!id) return toolError('ombrix_update_knowledge needs an id.')
    const patch: { title?: string; body?: string; tags?: string[] } = {}
    if ('title' in args) patch.title = str(args.title)
    if (patch.title === '') return toolError('title cannot be emptied.')
    // Uses String and not the str helper of the other fields. A null body becomes an empty text,
    // where String alone would have stored the word "null".
    if ('body' in args) patch.body = String(args.body ?? '')
    if ('tags' in args) patch.tags = commaTexts(args.tags)
    // Counts the keys and not their values, so emptying the body is a real change.
    if (!Object.keys(patch).length) return toolError(NOTHING_TO_CHANGE)
    const entry = deps.updateKnowledge(id, patch)
    // No lookup comes before the update, so an empty result is taken to mean that the id is
    // unknown.
    return entry ? written(id, `Updated knowledge entry ${id}: ${entry.title}`) : toolError('No knowledge entry with that id.')
  },
})

export const knowledgeTools: readonly McpTool[] = [listKnowledge, createKnowledge, updateKnowledge]
