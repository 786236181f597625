// A stored file as it can best be shown: a picture, pages, a player, or a card with a small picture of it.
import { useEffect, useState } from 'react'
import { strictFileKindOf } from '../../../../shared/fileKinds.ts'
import type { FileRecord } from '../../../../shared/records/file.ts'
import { sizeLabel, useStoredFileStore } from '../../files/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import styles from './files.module.css'
import { PdfPreview } from './PdfPreview.tsx'

/**
 * Chooses how a stored file is shown from the kind that its MIME type and extension give: a
 * picture, the PDF reader, a film or sound player, or a card. Pictures and players load their
 * bytes through an address built from the file id, while the card asks the store for a thumbnail.
 * The record may be null or undefined, so names fall back to fixed words and the id alone is
 * enough to draw something. onSize is called for pictures only, with their natural size once they
 * have loaded.
 */
interface Props {
  fileId: string
  file: FileRecord | null | undefined
  onOpen(): void
  onSize(width: number, height: number): void
}
export function FilePreview({ fileId, file, onOpen, onSize }: Props) {
  const address = pageAddress(`zv-file://${fileId}`)
  const name = file?.originalName
  switch (strictFileKindOf(file?.mimeType, file?.ext)) {
    case 'image':
      return (
        <button type="button" className={styles.picture} title="Open in default app" onClick={onOpen}>
          <img
            src={address}
            alt={name ?? ''}
            draggable={false}
            onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => onSize(naturalWidth, naturalHeight)}
          />
        </button>
      )
    case 'pdf':
      return <PdfPreview fileId={fileId} title={name ?? 'PDF'} />
    case 'video':
      // biome-ignore lint/a11y/useMediaCaption: the user's own film has the words it has
      return <video className={styles.film} src={address} controls preload="metadata" />
    case 'audio':
      return (
        <div className={styles.sound}>
          <SymbolIcon name="music_note" size={28} />
          <strong>{name ?? 'Audio'}</strong>
          {/* biome-ignore lint/a11y/useMediaCaption: the user's own sound has the words it has */}
          <audio src={address} controls preload="metadata" />
        </div>
      )
    default:
      return <FileCard fileId={fileId} file={file} onOpen={onOpen} />
  }
}

export function FileCard({ fileId, file, onOpen }: Omit<Props, 'onSize'>) {
  // Undefined while the thumbnail is being asked for, which shows the hourglass. Any other value
  // without a picture in it means there is none, which shows the plain file symbol.
  const [picture, setPicture] = useState<string | null | undefined>(undefined)
  useEffect(() => {
    // Cleared when the card goes or gets another file, so that a slow answer for the earlier id is
    // dropped.
    let isHere = true
    void useStoredFileStore
      .getState()
      .thumbnail(fileId, 512)
      .then((made) => isHere && setPicture(made))
    return () => {
      isHere = false
    }
  }, [fileId])
  const name = file?.originalName
  // An ext of ".zip" gives "ZIP" behind the size. An empty part is filtered out before joining, so
  // no separator is left hanging.
  const about = file && [sizeLabel(file.sizeBytes), file.ext.replace(/^\./, '').toUpperCase()].filter(Boolean).join(' · ')
  return (
    <button type="button" className={styles.card} title={name ? `Open ${name} in default app` : 'Open file'} onClick={onOpen}>
      {picture ? (
        <img src={picture} alt="" draggable={false} />
      ) : (
        <SymbolIcon name={picture === undefined ? 'hourglass_empty' : 'draft'} size={40} />
      )}
      <span>
        <strong>{name ?? 'File'}</strong>
        <small>{about}</small>
      </span>
    </button>
  )
}
