import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { ShareSection } from '../dialog/sections.ts'
import { LiveDeskSharingSection } from './LiveDeskSharingSection.tsx'
import styles from './people.module.css'

function DeskPeople({ subject: { kind, id } }: { subject: ShareSubject }) {
  const parentId = useNodeStore((state) => (kind === 'task' ? state.nodes.find((node) => node.id === id)?.parentId : null))
  const room = useNodeStore((state) => state.nodes.find((node) => node.id === parentId && node.kind === 'folder'))
  return (
    <div className={styles.part}>
      <LiveDeskSharingSection rootId={id} room={room ? { id: room.id, title: room.title || 'room' } : null} />
    </div>
  )
}
export const shareSection: ShareSection = { kinds: ['task', 'folder'], Section: DeskPeople }
