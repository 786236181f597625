// Names a block right where it was drawn.
import { useRef, useState } from 'react'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import { orSay } from './blockActions.ts'
import { boxOf } from './geometry.ts'
import styles from './WeekTimeGrid.module.css'

interface InlineTitleProps {
  block: TimeBlock
  pxPerHour: number
  onClose: () => void
  /** Goes on in the dialog; the block drawn so far is gone. */
  onMore: (title: string) => void
}

export function InlineTitle({ block, pxPerHour, onClose, onMore }: InlineTitleProps) {
  const [title, setTitle] = useState('')
  const done = useRef(false)
  const { top, height } = boxOf(block.startMs, block.durationMin, pxPerHour)
  const finish = (end: () => void) => {
    if (done.current) return
    done.current = true
    end()
  }
  const remove = () => orSay(useTimeBlockStore.getState().remove(block.id), 'This block could not be deleted.')
  const commit = () =>
    finish(() => {
      onClose()
      const named = title.trim()
      if (named) void orSay(useTimeBlockStore.getState().update(block.id, { title: named }), 'The title could not be saved.')
    })
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just drawn the block to name it
      autoFocus
      aria-label="Title"
      className={styles.inline}
      style={{ top, height }}
      value={title}
      placeholder={block.title}
      onChange={(event) => setTitle(event.target.value)}
      onPointerDown={(event) => event.stopPropagation()}
      onBlur={commit}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Escape') {
          finish(() => {
            onClose()
            void remove()
          })
        } else if (event.key === 'Enter' && (event.metaKey || event.ctrlKey)) {
          finish(() => {
            void remove()
            onMore(title)
          })
        } else if (event.key === 'Enter') commit()
      }}
    />
  )
}
