import { useEffect, useState } from 'react'
import type { MailMessage } from '../../../../shared/records/mail.ts'
import { dueOnDay } from '../../../../shared/workItems/due.ts'
import { mailLink } from '../../../../shared/workItems/mailLink.ts'
import { URGENCIES } from '../../../../shared/workItems/urgency.ts'
import { openFocusItem } from '../../focusLists/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { selectKept, useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { recordMade } from '../../workItems/index.ts'
import { useOwnDesks } from './desks.ts'

const MOST_NOTES = 400
const NO_SUBJECT = '(no subject)'

const dueAt = (day: string): string | null => {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  return day ? dueOnDay(new Date(year, month - 1, date, 12).getTime()) : null
}

export function MailToTaskDialog({ message, onClose }: { message: MailMessage; onClose(): void }) {
  const subject = message.subject === NO_SUBJECT ? '' : message.subject
  const [fields, setFields, forget] = useKeptWords(`task from ${message.messageId}`, {
    title: subject,
    deskId: '',
    due: '',
    urgency: 'normal',
  })
  const { title, due, urgency } = fields
  const set = (part: Partial<typeof fields>) => setFields((before) => ({ ...before, ...part }))
  const [creating, setCreating] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const desks = useOwnDesks()
  // The one that was chosen earlier may be gone.
  const deskId = desks.some(({ id }) => id === fields.deskId) ? fields.deskId : ''
  useEffect(() => {
    const { nodes, refresh } = useNodeStore.getState()
    if (!nodes.length) void refresh()
  }, [])

  async function create() {
    setCreating(true)
    setError(null)
    try {
      const item = await useWorkItemStore.getState().create({
        title: title.trim() || NO_SUBJECT,
        notes: `From ${message.fromName} <${message.fromAddress}>\n\n${message.text.trim().slice(0, MOST_NOTES)}`,
        parentId: deskId || null,
        intentClass: 'to_do',
        dueAt: dueAt(due),
        wiUrgency: urgency === 'normal' ? null : urgency,
        sourceType: 'mail',
        sourceRef: message.messageId,
        sourceUrl: mailLink(message),
        wiOrigin: 'human',
      })
      forget()
      const toastAction = { label: 'Open', run: () => openFocusItem(item.id) }
      recordMade([item.id], { label: `Add task “${item.title}”`, toast: `Task made: ${item.title}`, toastIcon: 'add_task', toastAction })
      onClose()
    } catch (fault) {
      setError((fault instanceof Error && fault.message) || 'Could not create the task.')
      setCreating(false)
    }
  }
  return (
    <Dialog
      title="Make a task from this email"
      width={440}
      onClose={onClose}
      onEnter={creating ? undefined : () => void create()}
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" disabled={creating} onClick={() => void create()}>
            {creating ? 'Creating…' : 'Create task'}
          </Button>
        </>
      }
    >
      <div style={{ display: 'grid', gap: 'var(--space-12)' }}>
        <TextField
          ref={selectKept}
          label="Task"
          placeholder={NO_SUBJECT}
          value={title}
          onChange={(next) => set({ title: next })}
          error={error}
        />
        <SelectField
          label="Desk (optional)"
          value={deskId}
          onChange={(next) => set({ deskId: next })}
          options={[
            { value: '', label: 'No desk — just Focus' },
            ...desks.map(({ id, title: name }) => ({ value: id, label: name || 'Untitled desk' })),
          ]}
        />
        <TextField label="Due date" type="date" value={due} onChange={(next) => set({ due: next })} />
        <Segmented label="Urgency" value={urgency} options={[...URGENCIES]} onChange={(next) => set({ urgency: next })} />
      </div>
    </Dialog>
  )
}
