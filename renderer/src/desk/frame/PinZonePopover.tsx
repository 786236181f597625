// Pins a widget to a corner of the screen, where it stays while the desk moves below it.
import type { RefObject } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { pinWidget } from '../menus/objectActions.ts'
import { tellNotSaved } from './moveWidgets.ts'
import styles from './PinZonePopover.module.css'
import { PIN_ZONES } from './pinZones.ts'

interface Props {
  widget: Widget
  anchor: RefObject<Element | null>
  onClose: () => void
}

export function PinZonePopover({ widget, anchor, onClose }: Props) {
  const pin = (zone: string | null) => {
    onClose()
    pinWidget(widget.id, zone).catch(tellNotSaved)
  }
  return (
    <Popover anchor={anchor} align="end" label="Pin to zone" layer="dialog" className={styles.panel} onClose={onClose}>
      <p className={styles.caption}>Pin to zone</p>
      <div className={styles.zones}>
        {PIN_ZONES.map(({ id, label, icon }) => (
          <button
            key={id}
            type="button"
            aria-pressed={widget.pinned && widget.pinnedZone === id}
            className={styles.zone}
            onClick={() => pin(id)}
          >
            <SymbolIcon name={icon} size={16} />
            {label}
          </button>
        ))}
      </div>
      {widget.pinned && (
        <Button tone="plain" small onClick={() => pin(null)}>
          Unpin — return to canvas
        </Button>
      )}
    </Popover>
  )
}
