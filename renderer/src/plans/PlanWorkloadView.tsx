// Who has how much to do in a plan, the one with the most first.

import { counted } from '../../../shared/counted.ts'
import { isDone, type PlanTask } from '../../../shared/plans/types.ts'
import { EmptyState } from '../lib/kit/EmptyState.tsx'
import { join } from '../lib/kit/join.ts'
import { Progress } from '../lib/kit/Progress.tsx'
import styles from './PlanWorkloadView.module.css'
import { ownerOf, type PlanViewProps, titleOf } from './planFacts.ts'

interface Person {
  name: string
  tasks: PlanTask[]
  load: number
  open: number
}

export function groupByPerson(tasks: readonly PlanTask[]): Person[] {
  const people = new Map<string, Person>()
  for (const task of tasks) {
    if (task.isMilestone) continue
    const name = ownerOf(task)
    const person = people.get(name) ?? { name, tasks: [], load: 0, open: 0 }
    people.set(name, person)
    person.tasks.push(task)
    person.load += task.durationDays
    person.open += isDone(task) ? 0 : 1
  }
  return [...people.values()].sort((a, b) => b.load - a.load)
}

const badgeOf = (name: string) => (name === 'Unassigned' ? '–' : [...name.replace(/^@/, '')].slice(0, 2).join('').toUpperCase())

export function PlanWorkloadView({ plan, selectedId, onSelect }: PlanViewProps) {
  const people = groupByPerson(plan.tasks)
  const most = Math.max(1, ...people.map(({ load }) => load))
  if (!people.length) return <EmptyState className={styles.empty} icon="groups" title="No tasks to schedule across people yet." />
  return (
    <div className={styles.list}>
      {people.map(({ name, tasks, load, open }) => (
        <section key={name} className={styles.person} aria-label={name}>
          <span className={styles.badge} aria-hidden="true">
            {badgeOf(name)}
          </span>
          <div>
            <header>
              <h3>{name}</h3>
              <span>{`${counted(tasks.length, 'task')} · ${open} open · ${counted(load, 'working day')}`}</span>
            </header>
            <Progress label={`Load of ${name}`} value={load / most} />
            <div className={styles.tasks}>
              {tasks.map((task) => (
                <button
                  key={task.id}
                  type="button"
                  aria-pressed={task.id === selectedId}
                  className={join(styles.task, isDone(task) && styles.done, task.id === selectedId && styles.selected)}
                  onClick={() => onSelect(task.id)}
                >
                  <span className={styles.title}>{titleOf(task)}</span> <small className={styles.days}>{task.durationDays}d</small>
                </button>
              ))}
            </div>
          </div>
        </section>
      ))}
    </div>
  )
}
