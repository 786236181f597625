// Puts a linked copy of a widget file on a desk.
import { useRef, useState } from 'react'
import type { Widget } from '../../../shared/records/widget.ts'
import { Button } from '../lib/kit/Button.tsx'
import { MenuRow } from '../lib/kit/Menu.tsx'
import { Popover } from '../lib/kit/Popover.tsx'
import { showNotice } from '../lib/notice/notices.ts'
import { findNamed } from '../lib/page/FindField.tsx'
import { placeDocumentOnDesk } from '../lib/services/placeDocument.ts'
import { showOnDesk } from '../lib/services/showOnDesk.ts'
import { useNodeStore } from '../lib/stores/nodes.ts'
import styles from './WidgetFileView.module.css'

interface PlaceLinkedCopyMenuProps {
  fileId: string
  onPlaced: (widget: Widget) => void
}

const MOST = 14

export function PlaceLinkedCopyMenu({ fileId, onPlaced }: PlaceLinkedCopyMenuProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button
        ref={button}
        small
        icon="add"
        data-tip="Put a linked copy on a desk — edits sync both ways"
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        Add to desk
      </Button>
      {open && (
        <Popover anchor={button} align="end" label="Add to desk" onClose={() => setOpen(false)}>
          <Desks
            onPick={async (deskId, title) => {
              setOpen(false)
              try {
                const placed = await placeDocumentOnDesk({ documentId: fileId, docType: 'widget', title }, deskId)
                onPlaced(placed)
                const action = { label: 'Open desk', run: () => showOnDesk(deskId, placed.id) }
                showNotice({ text: `Added to ${title || 'the desk'} — linked, so edits sync both ways`, action }, 8000)
              } catch {
                showNotice({ text: 'It could not be put on that desk.', icon: 'warning' }, 8000)
              }
            }}
          />
        </Popover>
      )}
    </>
  )
}

function Desks({ onPick }: { onPick: (id: string, title: string) => void }) {
  const nodes = useNodeStore((state) => state.nodes)
  const [text, setText] = useState('')
  const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
  const open = nodes
    .filter(({ kind, archived, parentId }) => kind === 'task' && !archived && !(parentId && tasks.has(parentId)))
    .sort((a, b) => b.updatedAt - a.updatedAt)
  const desks = findNamed(open, text, ({ title }) => title).slice(0, MOST)
  return (
    <div className={styles.desks}>
      <input
        // biome-ignore lint/a11y/noAutofocus: the user has just opened the list to look for a desk
        autoFocus
        className="zv-field"
        aria-label="Find a desk"
        placeholder="Find a desk…"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={({ key, nativeEvent }) => {
          if (key === 'Enter' && text.trim() && desks[0] && !nativeEvent.isComposing) onPick(desks[0].id, desks[0].title)
        }}
      />
      {!desks.length && <p>No desks match.</p>}
      {desks.map(({ id, title }) => (
        <MenuRow key={id} icon="space_dashboard" label={title || 'Desk'} onClick={() => onPick(id, title)} />
      ))}
    </div>
  )
}
