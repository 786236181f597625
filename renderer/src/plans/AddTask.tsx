// One line that makes a task with every Enter, so that a list in the head is written down in one go.
import { type FormEvent, useRef } from 'react'
import { Button } from '../lib/kit/Button.tsx'
import { useKeptWords } from '../lib/kit/keptWords.ts'
import styles from './PlanDetail.module.css'
import { addTask } from './planActions.ts'

export function AddTask({ planId, isFirst }: { planId: string; isFirst: boolean }) {
  const [title, setTitle] = useKeptWords(`new task ${planId}`, '')
  const field = useRef<HTMLInputElement>(null)
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    field.current?.focus()
    const wanted = title.trim()
    if (!wanted) return
    setTitle('')
    // What could not be saved is given back, unless the next one is being written already.
    if (!(await addTask(wanted))) setTitle((now) => now || wanted)
  }
  return (
    <form className={styles.add} onSubmit={submit}>
      <input
        ref={field}
        type="text"
        className="zv-field"
        aria-label="New task"
        placeholder="What is there to do?"
        maxLength={500}
        // biome-ignore lint/a11y/noAutofocus: an empty plan waits for its first task
        autoFocus={isFirst}
        value={title}
        onChange={(event) => setTitle(event.target.value)}
      />
      <Button type="submit" tone="primary" icon="add">
        Add task
      </Button>
    </form>
  )
}
