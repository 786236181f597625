import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import type { ShareSection } from '../dialog/sections.ts'
import { LiveDeskSharingSection } from './LiveDeskSharingSection.tsx'
import styles from './people.module.css'

function DeskPeople({ subject: { kind, id } }: { subject: ShareSubject }) {
  const desk = useNodeStore((state) => (kind === 'task' ? state.nodes.find((node) => node.id === id) : undefined))
  // Somebody else's desk lies in a room of one's own only here.
  const parentId = desk?.sharedFromHandle ? null : desk?.parentId
  const room = useNodeStore((state) => state.nodes.find((node) => node.id === parentId && node.kind === 'folder'))
  return (
    <div className={styles.part}>
      <LiveDeskSharingSection rootId={id} room={room ? { id: room.id, title: room.title || 'room' } : null} />
    </div>
  )
}
export const shareSection: ShareSection = { kinds: ['task', 'folder'], Section: DeskPeople }
