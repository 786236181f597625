// The white sheets behind a text, with what stands at the head and foot of each.
import { memo } from 'react'
import { type DocPageSetup, PAGE_GAP, type PageGeometry, type RunningLine } from '../../../../shared/writing/pageSetup.ts'
import styles from './DocCanvas.module.css'
import type { PageNotes } from './usePageNotes.ts'

interface PageSheetsProps {
  count: number
  geometry: PageGeometry
  page: DocPageSetup
  notes: PageNotes
}

export const PageSheets = memo(function PageSheets({ count, geometry, page, notes }: PageSheetsProps) {
  const { height, top, bottom, left, right } = geometry
  const line = (place: RunningLine | undefined, at: number, number: number) =>
    place && (
      <div className={styles.running} style={{ top: at, left, right }}>
        <span>{place.text}</span>
        {place.showPageNumber && <small>Page {number}</small>}
      </div>
    )
  return (
    <div className={styles.sheets} aria-hidden="true">
      {Array.from({ length: count }, (_, index) => {
        const from = index * (height + PAGE_GAP)
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a page is its number
          <div key={index} className={styles.sheet} style={{ top: from, height }}>
            {index > 0 && (
              <span className={styles.number} style={{ top: -PAGE_GAP, height: PAGE_GAP }}>
                Page {index + 1}
              </span>
            )}
            {line(page.header, Math.max(6, top / 2 - 7), index + 1)}
            {line(page.footer, height - Math.max(20, bottom / 2 + 7), index + 1)}
            {notes.has(index + 1) && (
              <div className={styles.notes} style={{ left, right, bottom }}>
                {notes.get(index + 1)?.map((note) => (
                  <p key={note}>{note}</p>
                ))}
              </div>
            )}
          </div>
        )
      })}
    </div>
  )
})
