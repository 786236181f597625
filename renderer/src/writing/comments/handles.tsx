// People named in comments by their handle: they stand out, and are offered while somebody types "@".
import { type KeyboardEvent, useMemo, useState } from 'react'
import {
  activeMentionQuery,
  completeMention,
  matchHandlePrefix,
  splitAtMentions,
  uniqueHandles,
} from '../../../../shared/people/handles.ts'
import { join } from '../../lib/kit/join.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useTeamPeople } from '../../lib/stores/people.ts'
import styles from '../panes/panes.module.css'

const useOwnHandle = () => useAccountStore(({ account }) => account?.handle)

function useHandles(): readonly string[] {
  const { people } = useTeamPeople()
  const own = useOwnHandle()
  return useMemo(
    () =>
      uniqueHandles(
        people.map(({ handle }) => handle),
        own ? [own] : [],
      ),
    [people, own],
  )
}

export function CommentWords({ text }: { text: string }) {
  const handles = useHandles()
  const own = useOwnHandle()?.toLowerCase()
  const parts = useMemo(() => {
    const known = new Set(handles.map((handle) => handle.toLowerCase()))
    return splitAtMentions(text, (handle) => known.has(handle))
  }, [text, handles])
  return (
    <p>
      {parts.map(({ text: words, handle }, index) =>
        handle ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
          <span key={index} className={join(styles.mention, handle === own && styles.me)}>
            {words}
          </span>
        ) : (
          words
        ),
      )}
    </p>
  )
}

export function useHandleList(text: string, setText: (text: string) => void) {
  const [active, setActive] = useState(0)
  const handles = useHandles()
  const query = activeMentionQuery(text)
  const found = query === null ? [] : matchHandlePrefix(handles, query)
  const index = Math.min(active, found.length - 1)
  const pick = (handle: string) => {
    setText(completeMention(text, handle))
    setActive(0)
  }
  /** True when the key was for the list. */
  const onKeyDown = (event: KeyboardEvent): boolean => {
    const chosen = found[index]
    if (!chosen || event.nativeEvent.isComposing || event.ctrlKey || event.metaKey) return false
    if (event.key === 'ArrowDown') setActive((index + 1) % found.length)
    else if (event.key === 'ArrowUp') setActive((index - 1 + found.length) % found.length)
    else if (event.key === 'Enter' || event.key === 'Tab') pick(chosen)
    else return false
    event.preventDefault()
    return true
  }
  const list = found.length > 0 && (
    <div className={styles.handles} role="listbox" aria-label="People">
      {found.map((handle, at) => (
        <button
          key={handle}
          type="button"
          role="option"
          className={styles.handle}
          aria-selected={at === index}
          tabIndex={-1}
          onPointerDown={(event) => event.preventDefault()}
          onClick={() => pick(handle)}
        >
          @{handle}
        </button>
      ))}
    </div>
  )
  return { list, onKeyDown }
}
