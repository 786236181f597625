// A piece of text with what was found in it marked.
import { Fragment } from 'react'
import styles from './view.module.css'

export interface Hit {
  start: number
  end: number
  current?: boolean
}
/** By paragraph: places in its whole text. */
export type Marks = ReadonlyMap<number, readonly Hit[]>

const HITS = { current: 'rgba(249, 168, 37, 0.85)', other: 'rgba(250, 204, 21, 0.38)' }

export function MarkedText({ text, marks }: { text: string; marks?: readonly Hit[] | undefined }) {
  if (!marks?.length) return text
  const parts: { from: number; to: number; hit?: Hit }[] = []
  let at = 0
  for (const hit of [...marks].sort((a, b) => a.start - b.start)) {
    const [from, to] = [Math.max(at, hit.start), Math.min(text.length, hit.end)]
    if (from >= to) continue
    if (from > at) parts.push({ from: at, to: from })
    parts.push({ from, to, hit })
    at = to
  }
  if (at < text.length) parts.push({ from: at, to: text.length })
  return parts.map(({ from, to, hit }) => {
    const words = text.slice(from, to)
    return hit ? (
      <mark key={from} className={styles.mark} style={{ background: hit.current ? HITS.current : HITS.other }}>
        {words}
      </mark>
    ) : (
      <Fragment key={from}>{words}</Fragment>
    )
  })
}
