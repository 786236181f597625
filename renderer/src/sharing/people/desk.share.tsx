import { lazy, Suspense } from 'react'
import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { ShareSection } from '../dialog/sections.ts'
import styles from './people.module.css'

const Section = lazy(async () => ({ default: (await import('./LiveDeskSharingSection.tsx')).LiveDeskSharingSection }))

function DeskPeople({ subject: { kind, id } }: { subject: ShareSubject }) {
  const parentId = useNodeStore((state) => (kind === 'task' ? state.nodes.find((node) => node.id === id)?.parentId : null))
  const room = useNodeStore((state) => state.nodes.find((node) => node.id === parentId && node.kind === 'folder'))
  return (
    <div className={styles.part}>
      <Suspense>
        <Section rootId={id} room={room ? { id: room.id, title: room.title || 'room' } : null} />
      </Suspense>
    </div>
  )
}
export const shareSection: ShareSection = { kinds: ['task', 'folder'], Section: DeskPeople }
