import { lazy, Suspense } from 'react'
import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import type { ShareSection } from '../dialog/sections.ts'
import { closeShareDialog } from '../dialog/shareDialogStore.ts'
import styles from './people.module.css'

const Section = lazy(async () => ({ default: (await import('./LiveDocumentSharingSection.tsx')).LiveDocumentSharingSection }))

function DocumentPeople({ subject: { id } }: { subject: ShareSubject }) {
  return (
    <div className={styles.part}>
      <Suspense>
        <Section documentId={id} onClose={closeShareDialog} />
      </Suspense>
    </div>
  )
}
export const shareSection: ShareSection = { kinds: ['document'], Section: DocumentPeople }
