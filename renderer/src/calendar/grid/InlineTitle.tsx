// Names a block right where it was drawn. The name is stored while it is typed.
import { useRef, useState } from 'react'
import type { TimeBlock } from '../../../../shared/records/timeBlock.ts'
import { useSavePause } from '../../lib/savePause.ts'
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
  /** What it was called when it was drawn. */
  const [first] = useState(block.title)
  const { top, height } = boxOf(block.startMs, block.durationMin, pxPerHour)
  const save = () => {
    const named = title.trim() || first
    if (named !== block.title) void orSay(useTimeBlockStore.getState().update(block.id, { title: named }), 'The title could not be saved.')
  }
  const pause = useSavePause(save)
  const finish = (end: () => void) => {
    if (done.current) return
    done.current = true
    pause.clear()
    end()
  }
  const remove = () => orSay(useTimeBlockStore.getState().remove(block.id), 'This block could not be deleted.')
  const commit = () =>
    finish(() => {
      onClose()
      save()
    })
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: the user has just drawn the block to name it
      autoFocus
      aria-label="Title"
      className={styles.inline}
      style={{ top, height }}
      value={title}
      placeholder={first}
      onChange={(event) => {
        setTitle(event.target.value)
        pause.touch()
      }}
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
