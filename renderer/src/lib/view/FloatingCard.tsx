// The frame of a card that comes by itself, in its place in the column of such cards.
import { type ComponentProps, useId, useRef } from 'react'
import { join } from '../kit/join.ts'
import { keepFocus } from '../kit/keepFocus.ts'
import styles from './FloatingCard.module.css'
import { CARD_PRIORITY, useFloatingCardSlot } from './floatingCards.ts'

export interface FloatingCardProps extends ComponentProps<'div'> {
  priority: keyof typeof CARD_PRIORITY
}

export function FloatingCard({ priority, className, style, ...rest }: FloatingCardProps) {
  const card = useRef<HTMLDivElement>(null)
  const { visible, bottom, right } = useFloatingCardSlot(useId(), CARD_PRIORITY[priority], true, card)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons leave the keyboard where it is
    <div
      {...rest}
      ref={card}
      onMouseDown={keepFocus}
      className={join(styles.card, className)}
      style={{ ...style, bottom, right }}
      data-hidden={!visible || undefined}
      data-floating-panel=""
    />
  )
}
