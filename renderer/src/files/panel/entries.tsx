// An entry in the panel: a line with a hint that comes with the pointer, a small tile, and a closer look.
import { useEffect, useRef } from 'react'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { EntryName, type EntryNameProps, EntryPicture, isOverLimit, OVER_LIMIT } from '../list/pieces.tsx'
import { fileTypeLabel, secondaryLine } from '../store/kinds.ts'
import styles from './panel.module.css'
import { useFolderPathLabel } from './pathLabel.ts'

export function PanelRow({ searching, ...name }: EntryNameProps & { searching: boolean }) {
  const { entry } = name
  const path = useFolderPathLabel(entry.parentId, searching)
  const isLimited = isOverLimit(entry)
  return (
    // biome-ignore lint/a11y/useSemanticElements: the row around it is no table's
    // biome-ignore lint/a11y/useFocusableInteractive: the grid around has the focus
    <span role="gridcell" className={styles.row}>
      <EntryPicture entry={entry} iconSize={17} className={styles.rowPicture} />
      <EntryName {...name} />
      <span className={join(styles.hint, (searching || isLimited) && styles.stays)}>
        {isLimited ? OVER_LIMIT : searching ? path : secondaryLine(entry)}
      </span>
    </span>
  )
}

export const PanelTile = (name: EntryNameProps) => (
  <span className={styles.tile}>
    <EntryPicture entry={name.entry} iconSize={28} className={styles.tilePicture} />
    <EntryName {...name} />
  </span>
)

export function Preview({ entry, onClose }: { entry: FileEntry; onClose: () => void }) {
  const own = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key === 'Escape') onClose()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [onClose])
  return (
    <div ref={own} role="dialog" aria-label={`Preview of ${entry.name}`} className={styles.preview}>
      <div className={styles.previewHead}>
        <span>{entry.name}</span>
        <IconButton small icon="close" label="Close the preview" onClick={onClose} />
      </div>
      <EntryPicture entry={entry} iconSize={32} className={styles.previewPicture} />
      <p>
        {fileTypeLabel(entry)} · {secondaryLine(entry)}
      </p>
    </div>
  )
}
