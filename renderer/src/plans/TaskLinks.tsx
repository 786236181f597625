// What a task waits for, and what waits for it.
import { useEffect, useId, useRef, useState } from 'react'
import {
  type AddedDependency,
  LINK_TYPES,
  type LinkType,
  type PlanTask,
  type ProjectPlan,
  type TaskDependency,
} from '../../../shared/plans/types.ts'
import { useUnmountFlush } from '../lib/drafts.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { SelectField } from '../lib/kit/Field.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { changeLink, linkTasks, unlinkTasks } from './planActions.ts'
import { titleOf } from './planFacts.ts'
import { messageOf } from './planStore.ts'
import styles from './TaskInspector.module.css'

const TYPES = LINK_TYPES.map((value) => ({ value, label: value }))

function LagField({ lag, onSave }: { lag: number; onSave: (lag: number) => void }) {
  const [draft, setDraft] = useState(String(lag))
  const isTyped = useRef(false)
  useEffect(() => setDraft(String(lag)), [lag])
  const save = () => {
    isTyped.current = false
    const value = Math.trunc(Number(draft)) || 0
    setDraft(String(value))
    if (value !== lag) onSave(value)
  }
  useUnmountFlush(useId(), () => isTyped.current && save())
  return (
    <input
      type="number"
      className="zv-field"
      aria-label="Lag in working days"
      data-tip="Lag in working days"
      value={draft}
      onChange={(event) => {
        isTyped.current = true
        setDraft(event.target.value)
      }}
      onBlur={save}
      onKeyDown={(event) => event.key === 'Enter' && save()}
    />
  )
}

const REFUSALS = {
  predecessor: {
    cycle: 'That would create a circular dependency.',
    duplicate: 'That dependency already exists.',
    other: 'Could not add that dependency',
  },
  successor: {
    cycle: 'That would create a circular dependency.',
    duplicate: 'That link already exists.',
    other: 'Could not add that successor',
  },
}

export function TaskLinks({ task, plan }: { task: PlanTask; plan: ProjectPlan }) {
  const [error, setError] = useState('')
  const refusal = useRef<HTMLParagraphElement>(null)
  // It stands at the end of a panel that scrolls.
  useEffect(() => {
    if (error) refusal.current?.scrollIntoView?.({ block: 'nearest' })
  }, [error])
  const titles = new Map(plan.tasks.map((one) => [one.id, titleOf(one)]))
  const before = plan.deps.filter(({ succId }) => succId === task.id)
  const after = plan.deps.filter(({ predId }) => predId === task.id)

  const add = async (side: keyof typeof REFUSALS, link: () => Promise<AddedDependency>) => {
    const words = REFUSALS[side]
    setError('')
    try {
      const answer = await link()
      if (answer.ok) return
      setError(answer.reason === 'cycle' || answer.reason === 'duplicate' ? words[answer.reason] : `${words.other}.`)
    } catch (fault) {
      setError(`${words.other}: ${messageOf(fault)}`)
    }
  }
  const picker = (label: string, linked: readonly string[], onPick: (id: string) => void) => {
    const free = plan.tasks.filter(({ id }) => id !== task.id && !linked.includes(id))
    return (
      !!free.length && (
        <SelectField
          aria-label={label}
          value=""
          onChange={(id) => id && onPick(id)}
          options={[{ value: '', label }, ...free.map((one) => ({ value: one.id, label: titleOf(one) }))]}
        />
      )
    )
  }
  const remove = (link: TaskDependency, title: string) => (
    <IconButton small icon="close" label={`Remove the link to ${title}`} onClick={() => void unlinkTasks(link)} />
  )

  return (
    <div className={styles.links}>
      {before.map((link) => {
        const title = titles.get(link.predId) ?? 'Untitled'
        return (
          <div key={link.id} className={styles.link}>
            <SymbolIcon name="arrow_back" size={14} />
            <span>{title}</span>
            {remove(link, title)}
            <span className={styles.how}>
              <SelectField
                aria-label="Link type"
                data-tip="Link type"
                value={link.type}
                options={TYPES}
                onChange={(type) => void changeLink(link, type as LinkType, link.lag)}
              />
              <LagField lag={link.lag} onSave={(lag) => void changeLink(link, link.type, lag)} />
            </span>
          </div>
        )
      })}
      {picker(
        'Waits for…',
        before.map(({ predId }) => predId),
        (id) => void add('predecessor', () => linkTasks(id, task.id)),
      )}
      {after.map((link) => {
        const title = titles.get(link.succId) ?? 'Untitled'
        return (
          <div key={link.id} className={styles.link}>
            <SymbolIcon name="arrow_forward" size={14} />
            <span>{title}</span>
            {remove(link, title)}
          </div>
        )
      })}
      {picker(
        'Goes before…',
        after.map(({ succId }) => succId),
        (id) => void add('successor', () => linkTasks(task.id, id)),
      )}
      {error && (
        <p ref={refusal} className={styles.error} role="alert">
          {error}
        </p>
      )}
    </div>
  )
}
