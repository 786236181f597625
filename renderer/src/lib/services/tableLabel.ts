import type { Table } from '../../../../shared/records/table.ts'
import { useNodeStore } from '../stores/nodes.ts'

/** For choices: several tables may have one name, and the desk tells them apart. */
export function tableLabel({ title, taskId }: Pick<Table, 'title' | 'taskId'>): string {
  const desk = useNodeStore
    .getState()
    .nodes.find(({ id }) => id === taskId)
    ?.title.trim()
  const name = title.trim() || 'Untitled table'
  return desk ? `${name} — ${desk}` : name
}
