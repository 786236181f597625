// The Files tree.
import type { FileEntry } from '../../../shared/records/file.ts'
import { str } from '../mcp/arguments.ts'
import { number, offset, readTool, string } from '../mcp/defineTool.ts'
import { page, text, toolError } from '../mcp/results.ts'
import type { McpTool } from '../mcp/types.ts'

/**
 * Lists the Files tree one folder at a time and reads a single entry as text. Ids shown by the
 * listing are what both tools take: a folder's id to look inside it, another entry's id to read
 * it.
 */
const KIB = 1024

/**
 * Folders and documents return early, so the last two lines deal with real files, which have an
 * ending and a size.
 */
function entryLine(entry: FileEntry): string {
  const head = `${entry.id} · ${entry.kind} · ${entry.name}`
  if (entry.kind === 'folder') return `${head} · ${entry.childCount} items`
  if (entry.kind === 'doc') return head
  // The ending is added when the name lacks it, whatever the name's case: with ext ".pdf",
  // "Report" becomes "Report.pdf" and "Report.PDF" stays as it is.
  const ending = entry.ext && !entry.name.toLowerCase().endsWith(entry.ext) ? entry.ext : ''
  // Rounded to whole units: 1536 bytes show as 2kB, and less than 512 bytes as 0kB.
  return `${head}${ending} · ${Math.round(entry.sizeBytes / KIB)}kB`
}

const listFiles = readTool({
  name: 'ombrix_list_files',
  title: 'List files',
  description:
    'List the Files tree: folders, files and document references. Pass no folderId for the root, or a folder id to look inside it. Ids come back so you can pass them to ombrix_read_file. Read-only.',
  input: { folderId: string('Folder to list (omit for the root).'), limit: number('Max entries (default 200).'), offset },
  run(args, deps) {
    // null stands for the root, which has no entry to look up, so the check below is skipped for
    // it.
    const folderId = str(args.folderId) || null
    // Catches an unknown id and the id of something that is not a folder alike.
    if (folderId && deps.getFileEntry(folderId)?.kind !== 'folder') return toolError('No folder with that id.')
    const entries = deps.listFileEntries(folderId)
    if (!entries.length) return text(folderId ? 'That folder is empty.' : 'No files yet.')
    return text(page(entries, args, { usual: 200, most: 1000, line: entryLine }))
  },
})

const readFile = readTool({
  name: 'ombrix_read_file',
  title: 'Read a file',
  description:
    'Read a file as text. Works for text-shaped files (txt, md, csv, json, code, and anything with extractable text). A file whose bytes are not text says so rather than returning gibberish. Read-only.',
  input: { id: string('The file id (from ombrix_list_files or ombrix_search).') },
  required: ['id'],
  async run(args, deps) {
    const entry = deps.getFileEntry(str(args.id))
    if (!entry) return toolError('No file with that id.')
    if (entry.kind === 'folder') return toolError('That is a folder — use ombrix_list_files to look inside it.')
    const mimeType = entry.kind === 'file' ? entry.mimeType : null
    const words = await deps.fileText(entry.id)
    // Just null means unreadable. A file with empty text passes and is answered with its heading.
    if (words === null)
      return toolError(
        `"${entry.name}" could not be read as text${mimeType ? ` (${mimeType})` : ''}. Its bytes are on disk; nothing here invents a transcription of them.`,
      )
    return text(`# ${entry.name}\n(file ${entry.id}${mimeType ? ` · ${mimeType}` : ''})\n\n${words}`)
  },
})

export const fileTools: readonly McpTool[] = [listFiles, readFile]
