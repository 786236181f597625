import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { DeskTaskList } from './DeskTaskList.tsx'
import { OwnTaskList } from './OwnTaskList.tsx'
import { isOwnList } from './ownTasks.ts'

export default function TaskListWidget(props: WidgetBodyProps) {
  const List = isOwnList(props.widget.content) ? OwnTaskList : DeskTaskList
  return <List key={props.widget.id} {...props} />
}
