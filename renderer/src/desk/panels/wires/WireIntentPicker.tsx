// Asks what a wire that has just been drawn is to do.
import type { RefObject } from 'react'
import type { WireType } from '../../../../../shared/records/widget.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { Popover } from '../../../lib/kit/Popover.tsx'
import styles from './WirePopover.module.css'
import { WIRE_TYPE_LIST } from './wireTypes.ts'

interface Props {
  anchor: RefObject<Element | null>
  onPick: (type: WireType) => void
  onDismiss: () => void
}

export const WireIntentPicker = ({ anchor, onPick, onDismiss }: Props) => (
  <Popover anchor={anchor} align="center" gap={12} label="How should this connect?" className={styles.panel} onClose={onDismiss}>
    <div data-link-popover data-testid="link-intent-picker">
      <header className={styles.header}>
        <strong>How should this connect?</strong>
        <IconButton small icon="close" label="Dismiss" onClick={onDismiss} />
      </header>
      {WIRE_TYPE_LIST.map(({ type, icon, intent }) => (
        <button key={type} type="button" className={styles.choice} data-testid={`link-intent-${type}`} onClick={() => onPick(type)}>
          <SymbolIcon name={icon} size={18} />
          <span>
            <strong>{intent.label}</strong>
            <small>{intent.hint}</small>
          </span>
        </button>
      ))}
    </div>
  </Popover>
)
