import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import type { ShareSection } from '../dialog/sections.ts'
import { closeShareDialog } from '../dialog/shareDialogStore.ts'
import { LiveDocumentSharingSection } from './LiveDocumentSharingSection.tsx'
import styles from './people.module.css'

function DocumentPeople({ subject: { id } }: { subject: ShareSubject }) {
  return (
    <div className={styles.part}>
      <LiveDocumentSharingSection documentId={id} onClose={closeShareDialog} />
    </div>
  )
}
export const shareSection: ShareSection = { kinds: ['document'], Section: DocumentPeople }
