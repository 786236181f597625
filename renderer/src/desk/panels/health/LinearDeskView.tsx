// The desk as a plain list for screen readers and the keyboard, out of sight beside the canvas.
import { memo } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { givenTitle } from '../../../lib/widgetKinds.ts'
import styles from './health.module.css'

type Listed = Pick<Widget, 'id' | 'title' | 'kind' | 'archived' | 'content'>
interface Props {
  widgets: readonly Listed[]
  deskTitle?: string
  onOpen: (widgetId: string) => void
}

/** Stickies have no title of their own: what they say is what tells them apart. */
export function linearName({ title, kind, content }: Pick<Widget, 'title' | 'kind' | 'content'>): string {
  const words = kind.replace(/[-_]/g, ' ')
  const said = kind === 'sticky' ? content.trim().split('\n', 1)[0]?.slice(0, 60) : ''
  const name = givenTitle(title) || said
  return name ? `${name} (${words})` : words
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
                {linearName(widget)}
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
