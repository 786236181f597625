// Shows the current notice at the lower right, above whatever else stands in that corner.
import { useEffect } from 'react'
import { Notice } from '../kit/Notice.tsx'
import { useUndoStore } from '../undo/undo.ts'
import { FloatingCard } from '../view/FloatingCard.tsx'
import { useViewStore } from '../view/viewStore.ts'
import styles from './NoticeToast.module.css'
import { isNoticeWaiting, useNoticeStore } from './notices.ts'

const tones = { warning: 'warn', error: 'bad', info: 'info', check_circle: 'good' } as const

/** Long enough to be read. */
const READ_MS = 8000

export default function NoticeToast() {
  const notice = useNoticeStore((state) => state.notice)
  const clear = useNoticeStore((state) => state.clear)
  const undoShown = useUndoStore((state) => state.toast !== null)
  const isWaiting = useNoticeStore((state) => isNoticeWaiting(state, undoShown))
  // What only tells of something that went wrong stays with the screen where it did.
  useEffect(() => {
    if (!notice || isWaiting) return
    const since = Date.now()
    return useViewStore.subscribe(({ view }, before) => {
      const { lasts, notice: now } = useNoticeStore.getState()
      if (view !== before.view && lasts && now === notice && !notice.action && Date.now() - since > READ_MS) clear()
    })
  }, [notice, isWaiting, clear])
  if (!notice || isWaiting) return null
  const { text, icon = 'check_circle', action } = notice
  return (
    <FloatingCard priority="toast" className={styles.toast} data-testid="notice-toast">
      <Notice
        tone={icon in tones ? tones[icon as keyof typeof tones] : 'quiet'}
        icon={icon}
        action={
          action && {
            label: action.label,
            run: () => {
              action.run()
              // What the action raised itself stays.
              clear(notice)
            },
          }
        }
        onClose={() => clear()}
      >
        <span className={styles.words} title={text}>
          {text}
        </span>
      </Notice>
    </FloatingCard>
  )
}
