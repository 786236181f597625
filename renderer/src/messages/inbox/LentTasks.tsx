// What organisations in which this person is a guest have for them: single tasks, which are ticked here.
import { useCallback, useEffect, useState } from 'react'
import type { LentTask } from '../../../../shared/service/orgs.ts'
import { sameDayHere } from '../../../../shared/workItems/due.ts'
import { listOrganisations } from '../../lib/cloud/accountService.ts'
import { finishLentTask, readLentTasks } from '../../lib/cloud/organisations.ts'
import { formatNearDay } from '../../lib/dates.ts'
import { Check } from '../../lib/kit/Check.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { onRealtime } from '../../lib/realtime/handlers.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import styles from './inbox.module.css'

interface LentList {
  orgId: string
  name: string
  tasks: readonly LentTask[]
}

export function useLentTasks() {
  const token = useAccountStore(({ sessionToken }) => sessionToken)
  const [lists, setLists] = useState<readonly LentList[]>([])
  const load = useCallback(async () => {
    if (!token) return setLists([])
    const orgs = await listOrganisations(token).catch(() => null)
    // What is shown already stays while the service does not answer.
    if (!orgs) return
    const read = await Promise.all(
      orgs.filter(({ role }) => role === 'guest').map(async ({ id, name }) => ({ orgId: id, name, tasks: await readLentTasks(token, id) })),
    )
    setLists((before) =>
      read.map((list) => ({ ...list, tasks: list.tasks ?? before.find(({ orgId }) => orgId === list.orgId)?.tasks ?? [] })),
    )
  }, [token])
  useEffect(() => {
    void load()
    return onRealtime('reconnect', () => void load())
  }, [load])
  const tick = async (orgId: string, { id, isDone }: LentTask) => {
    if (!token) return
    const done = await finishLentTask(token, orgId, { id, isDone: !isDone })
    if (!done.ok) showNotice({ text: done.error, icon: 'warning' }, 8000)
    await load()
  }
  return { lists: lists.filter(({ tasks }) => tasks.length > 0), load, tick }
}

export function LentTasks({ lists, tick }: Pick<ReturnType<typeof useLentTasks>, 'lists' | 'tick'>) {
  return lists.map(({ orgId, name, tasks }) => (
    <section key={orgId} className={styles.list} aria-label={`Your tasks from ${name}`} data-testid="lent-tasks">
      <h2>Your tasks from {name}</h2>
      {tasks.map((task) => (
        <div key={task.id} className={styles.task}>
          <Check round checked={task.isDone} onChange={() => void tick(orgId, task)} label={task.title || 'Untitled task'} />
          <small>{[task.desk, task.due !== null && formatNearDay(sameDayHere(task.due, 'end'))].filter(Boolean).join(' · ')}</small>
        </div>
      ))}
    </section>
  ))
}
