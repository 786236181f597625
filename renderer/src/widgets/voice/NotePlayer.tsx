// Plays a stored recording.
import { pageAddress } from '../../lib/link/pageAddress.ts'
import type { CaptureMode } from './note.ts'
import styles from './voice.module.css'

export function NotePlayer({ fileId, captureMode }: { fileId: string; captureMode: CaptureMode }) {
  const props = { src: pageAddress(`zv-file://${fileId}`), controls: true, preload: 'metadata' } as const
  return captureMode === 'video' ? <video className={styles.film} {...props} /> : <audio className={styles.sound} {...props} />
}
