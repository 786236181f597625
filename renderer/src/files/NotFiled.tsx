// What was written and never put into a folder: it belongs to the user's files as well.
import { useEffect, useId, useMemo, useState } from 'react'
import { titleMatchScore } from '../../../shared/mentions/titleMatch.ts'
import type { DocumentMeta } from '../../../shared/records/document.ts'
import { type FileEntry, MOST_FOUND_ENTRIES } from '../../../shared/records/file.ts'
import { api } from '../lib/api/index.ts'
import { findAppOfDocument } from '../lib/catalogue/navSections.ts'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Row } from '../lib/kit/Row.tsx'
import { openMenu } from '../lib/menu/openMenu.ts'
import { writeDocumentDrag } from '../lib/services/dragTypes.ts'
import { useViewStore } from '../lib/view/viewStore.ts'
import { attempt } from './actions.ts'
import styles from './NotFiled.module.css'
import { useFilesViewStore } from './store/filesView.ts'
import { documentIcon } from './store/kinds.ts'

type NotFiledDocument = Pick<DocumentMeta, 'id' | 'title' | 'docType'>

/** Below what a search has found, when there may be more. */
export const FoundMore = ({ count }: { count: number }) =>
  count >= MOST_FOUND_ENTRIES && (
    <p role="status" className={styles.more}>
      Only the {MOST_FOUND_ENTRIES} changed last. Type more of the name to find others.
    </p>
  )

/** All of them, or those that are called so. They are read again whenever the entries change. */
export function useNotFiled(entries: readonly FileEntry[], search: string): readonly NotFiledDocument[] {
  const [documents, setDocuments] = useState<readonly NotFiledDocument[]>([])
  // biome-ignore lint/correctness/useExhaustiveDependencies: one that was filed stands among them from then on
  useEffect(() => attempt(api.fileManager.unfiledDocuments().then(setDocuments), 'The documents could not be read'), [entries])
  return useMemo(() => documents.filter(({ title }) => titleMatchScore(title || 'Untitled', search) > 0), [documents, search])
}

/** `entries`: those of the folder that is shown, among them the folders to choose from. */
export function NotFiled({ documents, entries }: { documents: readonly NotFiledDocument[]; entries: readonly FileEntry[] }) {
  const heading = useId()
  if (!documents.length) return null
  const putInto = (id: string, folder: string | null) =>
    attempt(useFilesViewStore.getState().fileExistingDocument(id, folder), 'The document was not filed')
  const folders = entries.filter(({ kind }) => kind === 'folder')
  const choose = (at: Element, id: string) =>
    openMenu(
      at,
      [
        { label: 'Files', icon: 'home_storage', onClick: () => putInto(id, null) },
        ...folders.map((folder) => ({ label: folder.name, icon: 'folder', onClick: () => putInto(id, folder.id) })),
      ],
      { label: 'Put into a folder' },
    )
  return (
    <section className={styles.group} aria-labelledby={heading}>
      <h2 id={heading}>Not in a folder yet · {documents.length}</h2>
      <ul>
        {documents.map(({ id, title, docType }) => (
          <li key={id}>
            <Row
              icon={documentIcon(docType)}
              tone={findAppOfDocument(docType)?.tone}
              label={title || 'Untitled'}
              draggable
              onDragStart={({ dataTransfer }) => writeDocumentDrag(dataTransfer, { documentId: id, docType, title: title || 'Untitled' })}
              onClick={() => useViewStore.getState().goDocument(id)}
            />
            <IconButton
              small
              icon="drive_file_move"
              label="Put into a folder…"
              aria-description={title || 'Untitled'}
              onClick={({ currentTarget }) => choose(currentTarget, id)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}
