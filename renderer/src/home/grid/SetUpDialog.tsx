import { type ComponentType, lazy, Suspense, useState } from 'react'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { findNamed } from '../../lib/page/FindField.tsx'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { homeWidgetDef } from '../layout/catalogue.ts'
import { NoneFound } from '../live/NoneFound.tsx'
import type { PickerProps } from '../live/Picker.tsx'
import type { SetUpTarget } from '../types.ts'
import styles from './SetUpDialog.module.css'
import { useSetUpQuestion } from './setUp.ts'

const KINDS = {
  desk: { kind: 'task', field: 'deskId', icon: 'desk', untitled: 'Untitled desk', title: 'Pin which desk?', search: 'Search desks…' },
  room: {
    kind: 'folder',
    field: 'roomId',
    icon: 'meeting_room',
    untitled: 'Untitled room',
    title: 'Open which room?',
    search: 'Search rooms…',
  },
} as const
const MOST = 30
const ConversationChoices = lazy(() => import('./ConversationChoices.tsx'))
/** What live cards show is found in lists of their own. */
const PICKERS: Partial<Record<SetUpTarget, ComponentType<PickerProps>>> = {
  object: lazy(() => import('../live/DeskObjectPicker.tsx')),
  document: lazy(() => import('../live/DocumentPicker.tsx')),
  file: lazy(async () => ({ default: (await import('../live/DocumentPicker.tsx')).WidgetFilePicker })),
  page: lazy(() => import('../live/PagePicker.tsx')),
}

export default function SetUpDialog() {
  const { widget, answer } = useSetUpQuestion()
  const nodes = useNodeStore((state) => state.nodes)
  const [query, setQuery] = useState('')
  if (!widget) return null
  const { name, config } = homeWidgetDef(widget)
  const Own = config && PICKERS[config]
  if (Own) {
    return (
      <LateDialog>
        <Own answer={answer} />
      </LateDialog>
    )
  }
  const { kind, field, icon, untitled, title, search } = KINDS[config === 'room' ? 'room' : 'desk']
  const wanted = query.trim().toLowerCase()
  const all = kind === 'task' ? listOpenDesks(nodes) : nodes.filter((node) => node.kind === kind && !node.archived)
  const open = all.sort((a, b) => b.updatedAt - a.updatedAt)
  const found = findNamed(open, query, (node) => node.title).slice(0, MOST)
  const close = () => answer(null)
  if (config === 'conversation') {
    return (
      <Dialog title="Pin who, or which chat?" label={`Set up ${name}`} onClose={close} actions={<Button onClick={close}>Cancel</Button>}>
        <TextField
          aria-label="Search people and conversations…"
          placeholder="Search people and conversations…"
          value={query}
          onChange={setQuery}
        />
        <div className={styles.list}>
          <Suspense fallback={null}>
            <ConversationChoices query={wanted} onChoose={answer} />
          </Suspense>
        </div>
      </Dialog>
    )
  }
  return (
    <Dialog title={title} label={`Set up ${name}`} onClose={close} actions={<Button onClick={close}>Cancel</Button>}>
      <TextField aria-label={search} placeholder={search} value={query} onChange={setQuery} />
      <div className={styles.list}>
        {found.map((node) => (
          <Row
            key={node.id}
            icon={icon}
            label={node.title || untitled}
            end={formatTimeAgo(node.updatedAt)}
            onClick={() => answer({ [field]: node.id })}
          />
        ))}
        {!found.length && <NoneFound kind={kind} onLeave={close} />}
      </div>
    </Dialog>
  )
}
