// A plain text whose addresses can be pressed.
import { type ReactNode, useMemo } from 'react'
import { openMailLink } from './openLink.ts'
import styles from './reading.module.css'

/** A full stop or bracket at the end belongs to the sentence. */
const ADDRESS =
  /ombrix:\/\/meet\/?\?room=[\w-]+|(?:https?:\/\/|www\.)[^\s<>"]*[^\s<>".,;:!?)\]}'’”]|[^\s<>"()[\],;:]+@[\w-]+(?:\.[\w-]+)+/gi

export function LinkedText({ text }: { text: string }) {
  const parts = useMemo(() => {
    const found: ReactNode[] = []
    let end = 0
    for (const match of text.matchAll(ADDRESS)) {
      const [address] = match
      found.push(text.slice(end, match.index))
      found.push(
        <button key={match.index} type="button" className={styles.link} onClick={() => void openMailLink(address)}>
          {address}
        </button>,
      )
      end = match.index + address.length
    }
    return [...found, text.slice(end)]
  }, [text])
  return parts
}
