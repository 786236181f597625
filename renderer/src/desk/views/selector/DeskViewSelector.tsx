// Says how the desk is shown, and opens the choice of the other views.
import { type KeyboardEvent, useRef, useState } from 'react'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { join } from '../../../lib/kit/join.ts'
import { Popover } from '../../../lib/kit/Popover.tsx'
import { useDeskViewMode, useDeskViewModeStore } from '../../stores/viewMode.ts'
import styles from './DeskViewSelector.module.css'
import { DESK_VIEWS, viewEntryOf } from './viewList.tsx'

export function DeskViewSelector({ taskId }: { taskId: string }) {
  const mode = useDeskViewMode(taskId)
  const isLocked = useDeskViewModeStore((state) => taskId in state.locked)
  const pill = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  if (isLocked) return null
  const { label, icon } = viewEntryOf(mode)
  return (
    <>
      <button
        ref={pill}
        type="button"
        className={styles.pill}
        aria-haspopup="dialog"
        aria-expanded={open}
        data-tip="Change how this desk is shown"
        data-testid="desk-view-selector"
        onClick={() => setOpen(!open)}
      >
        <SymbolIcon name={icon} size={18} />
        <span className={styles.word}>{label}</span>
        <SymbolIcon name="expand_more" size={16} />
      </button>
      {open && <ViewMenu taskId={taskId} anchor={pill} onClose={() => setOpen(false)} />}
    </>
  )
}

interface MenuProps {
  taskId: string
  anchor: React.RefObject<HTMLButtonElement | null>
  onClose: () => void
}

function ViewMenu({ taskId, anchor, onClose }: MenuProps) {
  const mode = useDeskViewMode(taskId)
  const pinned = useDeskViewModeStore((state) => state.defaults[taskId])
  const { set, setDefault } = useDeskViewModeStore.getState()
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Two stand in a row.
    const by = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -2, ArrowDown: 2 }[event.key]
    if (!by) return
    event.preventDefault()
    const at = DESK_VIEWS.findIndex((entry) => entry.mode === mode)
    const next = DESK_VIEWS.at((at + by) % DESK_VIEWS.length)
    if (!next) return
    set(taskId, next.mode)
    // Or Enter would go back to the view that one came from.
    event.currentTarget.querySelector<HTMLElement>(`[data-view="${next.mode}"]`)?.focus()
  }
  return (
    <Popover anchor={anchor} onClose={onClose} label="Views" className={styles.menu}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys step through the buttons inside */}
      <div onKeyDown={onKeyDown}>
        <p className={styles.title}>Views</p>
        <div className={styles.grid}>
          {DESK_VIEWS.map(({ mode: own, label, Preview }) => (
            <div key={own} className={join(styles.entry, own === mode && styles.current)}>
              <button
                type="button"
                // biome-ignore lint/a11y/noAutofocus: the keys go on from the view that is shown
                autoFocus={own === mode}
                aria-pressed={own === mode}
                data-view={own}
                data-testid={`desk-view-${own}`}
                onClick={() => {
                  set(taskId, own)
                  onClose()
                }}
              >
                <Preview />
                <span>
                  {own === mode && <SymbolIcon name="check" size={14} />}
                  {label}
                </span>
              </button>
              <button
                type="button"
                className={join(styles.star, own === pinned && styles.pinned)}
                aria-pressed={own === pinned}
                aria-label={own === pinned ? `${label} is the default view for this desk` : `Set ${label} as default view for this desk`}
                data-tip={own === pinned ? 'Default view for this desk' : 'Set as default view for this desk'}
                onClick={() => setDefault(taskId, own)}
              >
                <SymbolIcon name="star" size={14} filled={own === pinned} />
              </button>
            </div>
          ))}
        </div>
        <p className={styles.hint}>The star pins a default view for this desk.</p>
      </div>
    </Popover>
  )
}
