// The parts of the gallery that answer, so that they can be tried with pointer and keys.
import { useRef, useState } from 'react'
import { Badge } from '../lib/kit/Badge.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { Card } from '../lib/kit/Card.tsx'
import { Check, Radio, Switch } from '../lib/kit/Check.tsx'
import { Chip } from '../lib/kit/Chip.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { SelectField, TextArea } from '../lib/kit/Field.tsx'
import { IconButton } from '../lib/kit/IconButton.tsx'
import { Popover } from '../lib/kit/Popover.tsx'
import { Progress } from '../lib/kit/Progress.tsx'
import { Row } from '../lib/kit/Row.tsx'
import { figures, Table } from '../lib/kit/Table.tsx'
import { Segmented, Tabs } from '../lib/kit/Tabs.tsx'
import { recordUndoWithToast } from '../lib/undo/undo.ts'
import styles from './KitGallery.module.css'

const nothing = async () => {}

const spans = [
  { value: 'day', label: 'Day' },
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
] as const
type Span = (typeof spans)[number]['value']

export function Choices() {
  const [on, setOn] = useState({ a: false, b: true, c: false, d: false, e: true })
  const [span, setSpan] = useState<Span>('day')
  const bind = (key: keyof typeof on) => ({ checked: on[key], onChange: (value: boolean) => setOn({ ...on, [key]: value }) })
  return (
    <div className={styles.line}>
      <Check aria-label="Option" {...bind('a')} />
      <Check aria-label="Chosen option" {...bind('b')} />
      <Check aria-label="Task" round {...bind('c')} />
      <Switch aria-label="Off" {...bind('d')} />
      <Switch aria-label="On" {...bind('e')} />
      <Segmented label="Span" value={span} options={spans} onChange={setSpan} />
    </div>
  )
}

const tabs = ['Chat', 'Focus', 'Calendar', 'Agents'].map((label) => ({ value: label, label }))
const rows = [
  ['Fernhill Clay', 'Ordered', '#22c55e', '£ 640'],
  ['Harbour Electric', 'Waiting', '#eab308', '£ 380'],
  ['Olive & Rye', 'To call', '#3b82f6', '£ 95'],
]

export function More() {
  const [tab, setTab] = useState('Chat')
  const [place, setPlace] = useState('My Desk')
  const [status, setStatus] = useState('open')
  const [note, setNote] = useState('')
  const [open, setOpen] = useState(false)
  const [panel, setPanel] = useState(false)
  const columns = useRef<HTMLButtonElement>(null)
  return (
    <>
      <Card title="Places" icon="apps" tone="indigo" more="4 rooms">
        <Row icon="home" tone="indigo" label="Home" current={place === 'Home'} onClick={() => setPlace('Home')} />
        <Row icon="space_dashboard" tone="sky" label="My Desk" current={place === 'My Desk'} onClick={() => setPlace('My Desk')} />
        <Row icon="meeting_room" tone="teal" label="Rooms" end={4} current={place === 'Rooms'} onClick={() => setPlace('Rooms')} />
        <Row icon="description" tone="purple" label="Invitation letter" detail="Document, edited 20 min ago" />
        <div className={styles.line}>
          <IconButton icon="notifications" label="Focus: 3 things wait" badge={<Badge count={3} />} />
          <IconButton icon="group" label="Team presence" badge={<Badge count={2} look="soft" />} />
          <IconButton icon="mail" label="Mail" badge={<Badge count={120} look="calm" />} />
          <IconButton icon="settings" label="Settings" keys="Ctrl ," current />
          <IconButton icon="ombrix:home" label="Home" />
          <IconButton icon="ombrix:design" label="Design" />
          <IconButton icon="ombrix:sign" label="Sign" />
        </div>
      </Card>
      <Card title="Suppliers" icon="table_chart" tone="cyan" more="3 of 8">
        <Table>
          <thead>
            <tr>
              <th>Name</th>
              <th>Status</th>
              <th className={figures}>Cost</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(([name, state, colour, cost]) => (
              <tr key={name}>
                <td>{name}</td>
                <td>
                  <Chip tint={colour}>{state}</Chip>
                </td>
                <td className={figures}>{cost}</td>
              </tr>
            ))}
          </tbody>
        </Table>
        <div className={styles.line} style={{ display: 'grid' }}>
          <Progress label="Import" value={0.4} />
          <Progress label="Working" />
        </div>
      </Card>
      <Card title="Controls" icon="tune" tone="violet">
        <Tabs label="Assistant" value={tab} options={tabs} onChange={setTab} />
        <div className={styles.line} style={{ display: 'grid' }}>
          <SelectField
            label="Status"
            value={status}
            onChange={setStatus}
            options={[
              { value: 'open', label: 'Open', icon: 'radio_button_unchecked' },
              { value: 'done', label: 'Done', icon: 'check_circle' },
              { value: 'parked', label: 'Parked', icon: 'pause_circle' },
            ]}
          />
          <TextArea label="Note" value={note} onChange={setNote} rows={2} placeholder="What should you remember?" />
        </div>
        <div className={styles.line}>
          <Radio name="when" label="Today" checked={status === 'open'} onChange={() => setStatus('open')} />
          <Radio name="when" label="Later" checked={status !== 'open'} onChange={() => setStatus('parked')} />
          <Switch label="Remind me" checked={open} onChange={setOpen} />
          <Button
            small
            onClick={() =>
              recordUndoWithToast({ label: 'Add row', toast: 'Row added to “Suppliers”', toastIcon: 'add', undo: nothing, redo: nothing })
            }
          >
            Add row
          </Button>
          <Button ref={columns} small iconEnd="expand_more" aria-expanded={panel} onClick={() => setPanel(!panel)}>
            Columns
          </Button>
        </div>
      </Card>
      {panel && (
        <Popover anchor={columns} label="Columns" onClose={() => setPanel(false)} style={{ padding: 12, width: 200 }}>
          <Check label="Name" checked onChange={() => {}} />
          <Check label="Status" checked={false} onChange={() => {}} />
        </Popover>
      )}
      {open && (
        <Dialog
          title="Remind you tomorrow?"
          onClose={() => setOpen(false)}
          actions={
            <>
              <Button onClick={() => setOpen(false)}>Not now</Button>
              <Button tone="primary" onClick={() => setOpen(false)}>
                Remind me
              </Button>
            </>
          }
        >
          One quiet notice at nine, and nothing more.
        </Dialog>
      )}
    </>
  )
}
