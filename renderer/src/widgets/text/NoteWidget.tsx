// A note: plain text with room for more than a sticky holds.
import { useRef } from 'react'
import { join } from '../../lib/kit/join.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { useAutoHeight } from '../../lib/widgetFrame/useAutoHeight.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { useTextareaInsertTarget } from '../kit/insertTargets.ts'
import { useTextDraft } from '../kit/useDraft.ts'
import { NoteBlocks } from './NoteBlocks.tsx'
import { PlainText } from './PlainText.tsx'
import styles from './text.module.css'

const PLACEHOLDER = 'Notes, thoughts, anything that doesn’t fit on a sticky…'

export default function NoteWidget({ widget, inline }: WidgetBodyProps) {
  const [text, change, flush] = useTextDraft(widget)
  const field = useRef<HTMLTextAreaElement>(null)
  const scroller = useRef<HTMLElement>(null)
  const insertTarget = useTextareaInsertTarget(field, () => text, change)
  useAutoHeight(widget, scroller, { disabled: inline })
  return (
    <WidgetBodyFrame widget={widget} inline={inline} insertTarget={insertTarget} className={join(styles.read, styles.column)}>
      <div
        className={styles.fill}
        ref={(own) => {
          scroller.current = own?.parentElement ?? null
        }}
      >
        <PlainText
          widget={widget}
          text={text}
          onChange={change}
          onLeave={flush}
          field={field}
          placeholder={PLACEHOLDER}
          empty={PLACEHOLDER}
        >
          <NoteBlocks text={text} />
        </PlainText>
      </div>
    </WidgetBodyFrame>
  )
}
