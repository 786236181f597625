// Folders of a mail server: which have a duty, and which names a new one may have.

const RESERVED = new Set('inbox,sent,draft,drafts,trash,deleted items,junk,spam,archive,all mail,outbox,templates,notes'.split(','))
export const isReservedFolder = (name: string): boolean => RESERVED.has(name.toLowerCase())

const NOT_A_CATEGORY = new Set('inbox,sent,draft,drafts,trash,deleted items,bin,junk,spam,outbox,archive,all mail'.split(','))

/** Names that a folder for filing may have. */
export function isCategoryName(name: string): boolean {
  const trimmed = name.trim()
  return trimmed.length > 0 && trimmed.length <= 60 && !NOT_A_CATEGORY.has(trimmed.toLowerCase()) && !/[/\\\p{Cc}]/u.test(trimmed)
}

export interface MailFolder {
  path: string
  name: string
  specialUse: string | null
  reserved: boolean
}

/** The duties that messages are moved for; names are tried in the order in which the server lists its folders. */
const DUTIES = {
  archive: { use: '\\Archive', names: ['archive', 'archived', 'all mail'], otherwise: 'Archive' },
  trash: { use: '\\Trash', names: ['trash', 'deleted items', 'bin'], otherwise: 'Trash' },
  junk: { use: '\\Junk', names: ['junk', 'spam', 'bulk mail'], otherwise: 'Junk' },
} as const
export type FolderDuty = keyof typeof DUTIES

export function folderFor(duty: FolderDuty, folders: readonly MailFolder[]): { path: string; exists: boolean } {
  const { use, names, otherwise } = DUTIES[duty]
  const found =
    folders.find(({ specialUse }) => specialUse === use) ??
    folders.find(({ name }) => (names as readonly string[]).includes(name.toLowerCase()))
  return { path: found?.path ?? otherwise, exists: found !== undefined }
}
