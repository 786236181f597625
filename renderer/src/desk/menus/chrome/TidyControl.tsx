// Lays the desk out: by a click in the usual way, or in one of five ways that come out while the pointer rests on it.
import { type ReactNode, useState } from 'react'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { useOfWidgets } from '../../../lib/stores/widgets.ts'
import { cleanUpDesk } from '../../canvas/arrange/arrange.ts'
import type { TidyMode } from '../../canvas/arrange/layouts.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import styles from './TidyControl.module.css'
import { useClosing } from './useClosing.ts'

const MODES: readonly { mode: TidyMode; icon: string; label: string }[] = [
  { mode: 'square', icon: 'grid_view', label: 'Square grid' },
  { mode: 'vertical', icon: 'view_agenda', label: 'Single column (vertical)' },
  { mode: 'horizontal', icon: 'view_column', label: 'Single row (horizontal)' },
  { mode: 'mosaic', icon: 'dashboard', label: 'Mosaic' },
  { mode: 'flow', icon: 'reorder', label: 'Rows of the canvas (flow)' },
]
const CLOSE_AFTER = 220

export function TidyControl({ badge }: { badge?: ReactNode }) {
  const [open, setOpen] = useState(false)
  const timer = useClosing(setOpen)
  const hasWidgets = useOfWidgets((widgets) => widgets.some((widget) => !widget.archived && !widget.pinned))
  const enter = () => {
    clearTimeout(timer.current)
    setOpen(hasWidgets)
  }
  const leave = () => {
    timer.current = setTimeout(() => setOpen(false), CLOSE_AFTER)
  }
  const tidy = (mode?: TidyMode) => {
    setOpen(false)
    cleanUpDesk(mode && { mode }).catch(tellNotSaved)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only shows more while the pointer or the focus is here
    <span className={styles.tidy} onPointerEnter={enter} onPointerLeave={leave} onFocus={enter} onBlur={leave}>
      <IconButton
        round
        icon="grid_view"
        label="Tidy the desk"
        data-tip={open ? undefined : 'Tidy the desk — arrange the work widgets'}
        data-testid="desk-tidy"
        badge={badge}
        disabled={!hasWidgets}
        onClick={() => tidy()}
      />
      {open && (
        <span className={styles.modes} role="toolbar" aria-label="Tidy layout">
          {MODES.map(({ mode, icon, label }) => (
            <IconButton key={mode} round icon={icon} label={label} data-testid={`desk-tidy-${mode}`} onClick={() => tidy(mode)} />
          ))}
        </span>
      )}
    </span>
  )
}
