// One place of a TapBoard, with its button or empty.
import type { ComponentProps, CSSProperties } from 'react'
import type { TapBoardButton } from '../../../../shared/tapBoard/deck.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import styles from './tapBoard.module.css'

export interface SlotTileProps extends Omit<ComponentProps<'button'>, 'slot' | 'children'> {
  slot: number
  button: TapBoardButton | null
  isEditing?: boolean
  /** Its editor is open. */
  isEdited?: boolean
  isFiring?: boolean
  isDraggedOver?: boolean
  error?: string
  /** 0 to 1. */
  glow?: number
  /** A picture of the place, not to be pressed. */
  isStill?: boolean
}

export function TileFace({ button: { kind, label, style } }: { button: Pick<TapBoardButton, 'kind' | 'label' | 'style'> }) {
  return (
    <span className={styles.face}>
      {style.image ? (
        <img src={style.image} alt="" draggable={false} />
      ) : (
        <SymbolIcon name={style.icon || (kind === 'folder' ? 'folder' : 'play_arrow')} size={20} />
      )}
      {label && <span className={styles.label}>{label}</span>}
      {kind === 'folder' && <i className={styles.mark} />}
    </span>
  )
}

function titleOf({ button, error, isEditing }: SlotTileProps): string | undefined {
  if (error) return error
  if (button) return `${button.label || '(unnamed)'}${button.kind === 'folder' ? ' — folder' : ''}`
  return isEditing ? 'Slot — click to configure, right-click for paste' : undefined
}

export function SlotTile(props: SlotTileProps) {
  const { slot, button, isEditing, isEdited, isFiring, isDraggedOver, error, glow = 0, isStill, ...rest } = props
  const title = titleOf(props)
  const className = join(
    styles.tile,
    button ? `tinted ${styles.filled}` : styles.empty,
    isEditing && styles.editing,
    isFiring && styles.firing,
    isEdited && styles.edited,
    isDraggedOver && styles.over,
    error && styles.wrong,
  )
  const style = {
    '--tint': button?.style.color,
    '--glow': Math.min(1, Math.max(0, glow)),
  } as CSSProperties
  if (isStill)
    return (
      <span className={className} style={style} data-tapboard-slot={slot}>
        {button && <TileFace button={button} />}
      </span>
    )
  return (
    <button
      type="button"
      className={className}
      style={style}
      data-tapboard-slot={slot}
      draggable={isEditing && button !== null}
      data-tip={title}
      aria-label={title ?? `Empty place ${slot + 1}`}
      aria-disabled={!button && !isEditing}
      {...rest}
    >
      {button ? <TileFace button={button} /> : isEditing && <span className={styles.plus}>+</span>}
    </button>
  )
}
