// The headings of a document, to go to.
import { useEffect, useState } from 'react'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { goToHeading, type HeadingEntry, headingsOf } from '../extensions/tableOfContents.ts'
import { useDocSession } from '../session.ts'
import styles from './panes.module.css'

const same = (a: readonly HeadingEntry[], b: readonly HeadingEntry[]) =>
  a.length === b.length && a.every((one, index) => one.level === b[index]?.level && one.text === b[index]?.text)

export function OutlinePane() {
  const { editor } = useDocSession()
  const [headings, setHeadings] = useState(() => headingsOf(editor.state.doc))
  const [current, setCurrent] = useState(-1)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () => {
      clearTimeout(timer)
      timer = setTimeout(() => {
        if (editor.isDestroyed) return
        const next = headingsOf(editor.state.doc)
        setHeadings((before) => (same(before, next) ? before : next))
        setCurrent(next.findLastIndex(({ at }) => at < editor.state.selection.from))
      }, 200)
    }
    look()
    editor.on('transaction', look)
    return () => {
      clearTimeout(timer)
      editor.off('transaction', look)
    }
  }, [editor])
  if (!headings.length) {
    return (
      <EmptyState icon="format_list_bulleted" title="No headings yet">
        Add a Heading 1, 2 or 3 and it shows up here for one-click navigation.
      </EmptyState>
    )
  }
  return (
    <nav aria-label="Outline" className={styles.outline}>
      {headings.map(({ level, text }, index) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: the same heading may stand twice
          key={index}
          type="button"
          data-level={level}
          data-tip={text || undefined}
          aria-current={index === current || undefined}
          style={{ paddingLeft: 8 + (level - 1) * 14 }}
          onClick={() => {
            // Where it stands now, not where it stood when the list was made.
            const heading = headingsOf(editor.state.doc)[index]
            if (heading) goToHeading(editor, heading.at)
          }}
        >
          {text || 'Untitled'}
        </button>
      ))}
    </nav>
  )
}
