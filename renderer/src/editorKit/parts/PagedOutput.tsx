// A document of pages to be looked at only, inside another one: page by page.
import { type ReactNode, useState } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './PagedOutput.module.css'

interface PagedOutputProps {
  /** "slide" of "Next slide". */
  noun: string
  count: number
  first?: number
  children: (index: number) => ReactNode
}

export function PagedOutput({ noun, count, first = 0, children }: PagedOutputProps) {
  const [index, setIndex] = useState(first)
  const last = count - 1
  const at = Math.max(0, Math.min(index, last))
  return (
    <div className={styles.output}>
      {children(at)}
      {last > 0 && (
        <div className={styles.controls}>
          <IconButton small icon="chevron_left" label={`Previous ${noun}`} disabled={at === 0} onClick={() => setIndex(at - 1)} />
          <span data-testid={`embed-${noun}-index`}>
            {at + 1} / {count}
          </span>
          <IconButton small icon="chevron_right" label={`Next ${noun}`} disabled={at === last} onClick={() => setIndex(at + 1)} />
        </div>
      )}
    </div>
  )
}
