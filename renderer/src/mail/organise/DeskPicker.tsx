import { type RefObject, useState } from 'react'
import { withoutPrefixes } from '../../../../shared/mail/subject.ts'
import { TextField } from '../../lib/kit/Field.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useDesks } from './desks.ts'
import styles from './organise.module.css'
import type { MailPart } from './sendMailToDesk.ts'

interface Props {
  anchor: RefObject<Element | null>
  onClose(): void
  onChoose(deskId: string, part: MailPart): void
  /** What a new desk for it is called. */
  subject: string
}
const PARTS = [
  { value: 'one', label: 'This email' },
  { value: 'thread', label: 'Whole thread' },
] as const

export function DeskPicker({ anchor, onClose, onChoose, subject }: Props) {
  const desks = useDesks()
  const [part, setPart] = useState<MailPart>('one')
  const [text, setText] = useState('')
  const wanted = text.trim().toLowerCase()
  const found = desks.filter(({ title }) => title.toLowerCase().includes(wanted))
  const name = text.trim() || withoutPrefixes(subject) || 'New desk'
  const makeDesk = async () => {
    try {
      const { id } = await useNodeStore.getState().create({ kind: 'task', title: name, parentId: null })
      onChoose(id, part)
    } catch {
      showNotice({ text: 'The new desk could not be saved. Please try again.', icon: 'error' }, 8000)
    }
  }
  return (
    <Popover anchor={anchor} align="end" label="Put on a desk" className={styles.picker} onClose={onClose}>
      <Segmented label="What goes to the desk" value={part} options={[...PARTS]} onChange={setPart} />
      <TextField
        autoFocus
        aria-label="Find a desk"
        placeholder="Find a desk"
        value={text}
        onChange={setText}
        onKeyDown={({ key, repeat, nativeEvent }) => {
          if (key !== 'Enter' || !wanted || repeat || nativeEvent.isComposing) return
          if (found[0]) onChoose(found[0].id, part)
          else void makeDesk()
        }}
      />
      <div className={styles.desks}>
        {found.map(({ id, title }) => (
          <Row key={id} icon="desk" label={title || 'Untitled desk'} onClick={() => onChoose(id, part)} />
        ))}
        {!found.length && <p>{desks.length ? 'No desk has that name.' : 'There is no desk yet.'}</p>}
        <Row icon="add" label={`New desk “${name}”`} onClick={() => void makeDesk()} />
      </div>
    </Popover>
  )
}
