// A text line by line, with headings, bullets and emphasis: for previews, where a whole document would be too much.
import type { ReactNode } from 'react'
import { parseInline } from '../../../../shared/markdown/inline.ts'
import { InlineView } from '../answer/markdown/Prose.tsx'
import styles from './previews.module.css'

const inline = (text: string) => <InlineView nodes={parseInline(text)} />

function line(text: string): ReactNode {
  const [, signs, title = ''] = /^(#{1,6})\s+(.*)$/.exec(text) ?? []
  if (signs) return signs.length === 1 ? <h3>{inline(title)}</h3> : <h4>{inline(title)}</h4>
  if (/^[-*] /.test(text)) return <p className={styles.item}>• {inline(text.slice(2))}</p>
  const [, number, rest] = /^(\d+)\.\s+(.*)$/.exec(text) ?? []
  if (number) {
    return (
      <p className={styles.item}>
        {number}. {inline(rest ?? '')}
      </p>
    )
  }
  return text.trim() ? <p>{inline(text)}</p> : <span className={styles.spacer} />
}

export const renderLightMarkdown = (text: string): ReactNode => (
  <div className={styles.light}>
    {text.split('\n').map((one, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: lines have no ids
      <div key={index}>{line(one)}</div>
    ))}
  </div>
)
