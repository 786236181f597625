// A small card that does one thing in one press.
import type { ReactNode } from 'react'
import { EntityIcon } from '../../lib/catalogue/EntityIcon.tsx'
import type { EntityRef } from '../../lib/catalogue/entityVisual.ts'
import { type Tone, toneStyle } from '../../lib/kit/tones.ts'
import styles from './HomeActionTile.module.css'

interface Props {
  name: string
  /** For the tooltip and assistive technology, where it says more than the name. */
  label?: string
  icon: string
  tone: Tone
  entity: EntityRef
  /** In place of the icon. */
  picture?: ReactNode
  testid?: string
  onPress: () => unknown
  /** A dialog that the press opens. */
  children?: ReactNode
}

export function HomeActionTile({ name, label = name, icon, tone, entity, picture, testid, onPress, children }: Props) {
  return (
    <>
      <button type="button" className={styles.tile} aria-label={label} data-tip={label} data-testid={testid} onClick={onPress}>
        {picture ?? <EntityIcon {...entity} size={22} fallback={icon} style={toneStyle(tone)} />}
        <span>{name}</span>
      </button>
      {children}
    </>
  )
}
