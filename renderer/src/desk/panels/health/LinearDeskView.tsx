// The desk as a plain list for screen readers and the keyboard, out of sight beside the canvas.
import { memo } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { givenTitle } from '../../../lib/widgetKinds.ts'
import styles from './health.module.css'

interface Props {
  widgets: readonly Pick<Widget, 'id' | 'title' | 'kind' | 'archived'>[]
  deskTitle?: string
  onOpen: (widgetId: string) => void
}

const nameOf = ({ title, kind }: Pick<Widget, 'title' | 'kind'>) => {
  const words = kind.replace(/[-_]/g, ' ')
  return `${givenTitle(title) || words} (${words})`
}

export const LinearDeskView = memo(function LinearDeskView({ widgets, deskTitle, onOpen }: Props) {
  const shown = widgets.filter(({ archived }) => !archived)
  return (
    <nav
      className={styles.linear}
      aria-label={`Desk contents${deskTitle ? `: ${deskTitle}` : ''}, list view`}
      data-testid="canvas-linear-view"
    >
      <h2>Objects on this desk ({shown.length})</h2>
      {shown.length ? (
        <ol>
          {shown.map((widget) => (
            <li key={widget.id}>
              <button type="button" data-linear-object={widget.id} onClick={() => onOpen(widget.id)}>
                {nameOf(widget)}
              </button>
            </li>
          ))}
        </ol>
      ) : (
        <p>This desk has no objects yet.</p>
      )}
    </nav>
  )
})
