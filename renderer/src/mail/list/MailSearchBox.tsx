import { useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './list.module.css'
import { describeSearchCoverage, isNarrowed, type MailSearch } from './search.ts'

const SWITCHES = [
  ['unreadOnly', 'Unread'],
  ['flaggedOnly', 'Flagged'],
  ['withAttachments', 'Attachments'],
] as const
const SPANS = [
  [undefined, 'Any time'],
  [7, 'Week'],
  [30, 'Month'],
  [365, 'Year'],
] as const

export function MailSearchBox({ search }: { search: MailSearch }) {
  const { text, filter, setText, setFilter, clear, active, results, isCut, coverage, error } = search
  const [open, setOpen] = useState(false)
  const status = error ?? (coverage && results ? describeSearchCoverage(coverage, results.length, isCut) : 'Searching…')
  return (
    <div className={styles.search}>
      <div className={styles.searchField}>
        <SymbolIcon name="search" size={16} />
        <input
          type="text"
          value={text}
          placeholder="Search sender, subject, body, attachments"
          aria-label="Search mail"
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => event.key === 'Escape' && setText('')}
        />
        {text && <IconButton small icon="close" label="Clear the search text" onClick={() => setText('')} />}
        <IconButton small icon="tune" label="Filters" on={open || isNarrowed(filter)} onClick={() => setOpen(!open)} />
      </div>
      {open && (
        <div className={styles.chips}>
          {SWITCHES.map(([key, label]) => (
            <button
              key={key}
              type="button"
              aria-pressed={Boolean(filter[key])}
              onClick={() => setFilter({ ...filter, [key]: !filter[key] })}
            >
              {label}
            </button>
          ))}
          <hr />
          {SPANS.map(([days, label]) => (
            <button
              key={label}
              type="button"
              aria-pressed={(filter.sinceDays ?? undefined) === days}
              onClick={() => setFilter({ ...filter, sinceDays: days })}
            >
              {label}
            </button>
          ))}
        </div>
      )}
      {active && (
        <p className={styles.status} role="status">
          <span>{status}</span>
          <button type="button" onClick={clear}>
            Clear
          </button>
        </p>
      )}
    </div>
  )
}
