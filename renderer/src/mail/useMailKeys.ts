import { useEffect } from 'react'
import type { InboxItem } from '../../../shared/records/mail.ts'
import { isInWord } from '../lib/shortcuts/inWord.ts'
import { answerOpen } from './compose/answerOpen.ts'
import { useMailStore } from './store/mailStore.ts'
import { groupWholeThreads, threadOf } from './store/threads.ts'

/** Writing, or in a panel that lies over the mail or beside it: letters are meant for what is there. */
const isElsewhere = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.closest('input, textarea, select, [role="dialog"], aside') !== null)

const COMMANDS: ReadonlySet<string> = new Set(['j', 'k', 'r', 'a'])
/** j and k walk through everything that is loaded, r replies, a archives. `others`: what belongs to these conversations too. */
export function useMailKeys(enabled: boolean, others: readonly InboxItem[]): void {
  useEffect(() => {
    if (!enabled) return
    const onKey = (event: KeyboardEvent) => {
      if (event.metaKey || event.ctrlKey || event.altKey || isElsewhere(event.target) || document.querySelector('[aria-modal="true"]'))
        return
      const { messages, open, openUid, loadingOpen, openMessage, archive, composing } = useMailStore.getState()
      // Its window is about to open.
      if (composing || isInWord(event, COMMANDS.has(event.key))) return
      // While a message is on its way, the one before it is still there but no longer shown.
      const shown = loadingOpen || open?.uid === openUid ? openUid : null
      const threads = groupWholeThreads(messages, others)
      const current = threadOf(threads, openUid)
      const at = current ? threads.indexOf(current) : -1
      const go = (index: number) => {
        const thread = threads[Math.min(threads.length - 1, Math.max(0, index))]
        if (thread) void openMessage(thread.latest.uid)
      }
      if (event.key === 'j') go(at + 1)
      else if (event.key === 'k') go(at - 1)
      // One press is one letter, however long the key is held.
      else if (event.repeat || shown === null) return
      else if (event.key === 'r') void answerOpen(false)
      else if (event.key === 'a') {
        void archive(shown).then((answer) => {
          if (useMailStore.getState().openUid !== shown) return
          const left = groupWholeThreads(useMailStore.getState().messages, others)
          const next = left[Math.min(left.length - 1, Math.max(0, at))]
          if (answer.ok && next) void openMessage(next.latest.uid)
        })
      } else return
      event.preventDefault()
    }
    addEventListener('keydown', onKey)
    return () => removeEventListener('keydown', onKey)
  }, [enabled, others])
}
