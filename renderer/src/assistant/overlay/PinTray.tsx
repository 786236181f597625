// What is pinned, at the lower left: to be opened, or put on the desk that is open.
import { useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import { putOnDesk } from '../../lib/services/putOnDesk.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './pinTray.module.css'
import { type PinnedItem, usePinTrayStore } from './pinTrayStore.ts'
import { useSidebarDockWidth } from './useSidebarDockWidth.ts'

const GAP = 16

const ICONS: Partial<Record<string, string>> = {
  desk: 'desk',
  room: 'meeting_room',
  document: 'description',
  widget: 'widgets',
  activity: 'history',
  link: 'link',
}
/** A room holds desks and is no thing for one. */
const canBePlaced = ({ kind }: PinnedItem) => kind !== 'room'

function wayTo({ kind, refId, deskId, url }: PinnedItem): (() => unknown) | null {
  const view = useViewStore.getState()
  const openDesk = (id: string) => {
    useNodeStore.getState().setActive(id)
    view.goTask(id)
  }
  if (kind === 'desk' && refId) return () => openDesk(refId)
  if (kind === 'room' && refId) return () => view.goProject(refId)
  if (kind === 'document' && refId) return () => view.goDocument(refId)
  if ((kind === 'widget' || kind === 'activity') && deskId) return () => openDesk(deskId)
  return kind === 'link' && url ? () => openAddress(url) : null
}

function widgetOf({ kind, refId, title, url, source }: PinnedItem) {
  if (kind === 'desk' && refId) return { kind: 'portal', title, content: JSON.stringify({ targetTaskId: refId }) }
  const words = [url ? `[${title.replace(/[[\]]/g, '')}](${url})` : title, source && `_${source}_`]
  return { kind: 'markdown', title, content: words.filter(Boolean).join('\n\n') }
}

export default function PinTray() {
  const { items, unpin, markPlaced } = usePinTrayStore()
  const deskId = useNodeStore((state) => state.activeTaskId)
  const dock = useSidebarDockWidth(true)
  const [isOpen, setOpen] = useState(false)
  const [said, setSaid] = useState('')
  if (!items.length) return null
  const place = async (item: PinnedItem) => {
    if (!deskId) return
    try {
      await putOnDesk(deskId, widgetOf(item))
      markPlaced(item.id, deskId)
      setSaid(`Placed “${item.title}” on this desk.`)
    } catch (error) {
      setSaid(`Could not place: ${(error instanceof Error && error.message) || 'unknown error'}`)
    }
  }
  const tipOf = (item: PinnedItem) => {
    if (!canBePlaced(item)) return 'This kind opens in place; it cannot be dropped as a work widget yet'
    return deskId ? 'Add to the current desk' : 'Open a desk first'
  }
  return (
    <div className={styles.tray} style={{ left: dock + GAP }} data-testid="pin-tray">
      {isOpen && (
        <section className={styles.card} aria-label="Pinned">
          <h2>Pinned ({items.length})</h2>
          <ul>
            {items.map((item) => {
              const { id, kind, title, source, placedOn } = item
              const open = wayTo(item)
              return (
                <li key={id}>
                  <SymbolIcon name={ICONS[kind] ?? 'keep'} size={18} />
                  <span>
                    <b>{title}</b>
                    <small>
                      {source || kind}
                      {placedOn.length > 0 && ` · on ${counted(placedOn.length, 'desk')}`}
                    </small>
                  </span>
                  {open && (
                    <Button small tone="plain" onClick={open}>
                      Open
                    </Button>
                  )}
                  <Button
                    small
                    tone="soft"
                    data-tip={tipOf(item)}
                    disabled={!deskId || !canBePlaced(item)}
                    onClick={() => void place(item)}
                  >
                    Add to desk
                  </Button>
                  <IconButton small icon="close" label="Remove from pins" onClick={() => unpin(id)} />
                </li>
              )
            })}
          </ul>
          {said && <p role="status">{said}</p>}
        </section>
      )}
      <button
        type="button"
        className={styles.toggle}
        aria-expanded={isOpen}
        aria-label={counted(items.length, 'pinned item')}
        data-tip={counted(items.length, 'pinned item')}
        onClick={() => setOpen(!isOpen)}
      >
        <SymbolIcon name="keep" size={18} />
        {items.length}
      </button>
    </div>
  )
}
