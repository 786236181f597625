// Finds words in a site.
import { useEffect, useRef, useState } from 'react'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './browser.module.css'

const look = (words: string, way: 'first' | 'next' | 'before') => `(() => {
  const words = ${JSON.stringify(words)}
  if (${way === 'first'}) getSelection()?.collapse(document.body, 0)
  return words === '' || window.find(words, false, ${way === 'before'}, true, false, true)
})()`

export function FindBar({ page, asked, onClose }: { page: GuestPane; asked: number; onClose(): void }) {
  const field = useRef<HTMLInputElement>(null)
  const [isThere, setThere] = useState(true)
  // Asked for again, it has the keyboard again.
  useEffect(() => {
    if (asked) field.current?.select()
  }, [asked])
  const find = (way: 'first' | 'next' | 'before') =>
    void page.run<boolean>(look(field.current?.value ?? '', way)).then((found) => setThere(found !== false))
  // On a desk the next letter would otherwise add something there.
  const close = () => {
    page.element.focus({ preventScroll: true })
    onClose()
  }
  return (
    <search className={styles.find}>
      <input
        ref={field}
        type="text"
        className={`zv-field ${styles.words}`}
        aria-label="Find on this page"
        placeholder="Find on this page"
        onChange={() => find('first')}
        onKeyDown={(event) => {
          if (event.nativeEvent.isComposing) return
          if (event.key === 'Enter') find(event.shiftKey ? 'before' : 'next')
          if (event.key !== 'Escape') return
          event.preventDefault()
          event.stopPropagation()
          close()
        }}
      />
      {!isThere && <span role="status">Not on this page</span>}
      <IconButton small icon="keyboard_arrow_up" label="Find before" onClick={() => find('before')} />
      <IconButton small icon="keyboard_arrow_down" label="Find next" onClick={() => find('next')} />
      <IconButton small icon="close" label="Close" onClick={close} />
    </search>
  )
}
