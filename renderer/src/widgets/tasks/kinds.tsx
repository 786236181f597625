// Task lists, and links to other desks.
import { join } from '../../lib/kit/join.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { isOwnList, readOwnList, shownOwnTasks } from './ownTasks.ts'
import styles from './preview.module.css'

const MOST = 24

/** The items as they are kept; a list of the desk's tasks has none of its own to show at rest. */
const TaskListPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const tasks = isOwnList(widget.content) ? shownOwnTasks(readOwnList(widget.content)) : []
  return (
    <ul className={styles.list}>
      {tasks.slice(0, MOST).map(({ id, title, done }) => (
        <li key={id} className={join(done && styles.done)}>
          {title}
        </li>
      ))}
      {!tasks.length && <li className={styles.quiet}>{isOwnList(widget.content) ? 'No tasks yet' : 'The tasks of this desk'}</li>}
    </ul>
  )
}

export const kinds: WidgetKindBody[] = [
  { kind: 'task-list', load: () => import('./TaskListWidget.tsx'), preview: TaskListPreview },
  { kind: 'task-link', load: () => import('./TaskLinkWidget.tsx') },
]
