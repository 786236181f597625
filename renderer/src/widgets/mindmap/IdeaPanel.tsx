// The selected idea: its words, its kind, and what can be made of it.
import { type ReactNode, type RefObject, useRef } from 'react'
import { IDEA_KINDS, type IdeaKind, isUnnamed, type MindMapNode } from '../../../../shared/mindmap/content.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField, TextArea } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../lib/widgetFrame/lookups.ts'
import { useKeptCaret } from '../kit/useKeptCaret.ts'
import styles from './mindmap.module.css'
import type { Busy } from './useIdeaAgents.ts'

const KINDS: Record<IdeaKind, string> = { idea: 'Idea', task: 'Task', question: 'Question', tool: 'Tool', agent: 'Agent' }

interface Props {
  idea: MindMapNode
  isRoot: boolean
  busy: Busy
  /** Those that work on it. */
  agents: ReactNode
  error: string | null
  labelField: RefObject<HTMLTextAreaElement | null>
  /** Before the first letter that changes the label. */
  onRename: () => void
  onLabel: (label: string) => void
  onKind: (kind: IdeaKind) => void
  onDetach: (widgetId: string) => void
  onDecideAll: (areWanted: boolean) => void
  onDone: () => void
  onClose: () => void
  actions: Record<'addChild' | 'expand' | 'attach' | 'openCanvas' | 'toTask', () => void>
}

export function IdeaPanel({ idea, isRoot, busy, agents, error, labelField, onDecideAll, onDone, onClose, actions, ...on }: Props) {
  const { label, kind, rationale, attachedWidgetIds, pendingChildren, taskId } = idea
  const widgets = useWidgetStore((state) => state.widgets)
  useKeptCaret(labelField, label)
  /** As it was typed here last: from anything else a new step begins. */
  const typed = useRef<string | null>(null)
  const attached = widgets.filter(({ id }) => attachedWidgetIds.includes(id))
  return (
    <aside className={styles.panel} aria-label="Selected idea" data-testid="mindmap-panel">
      <TextArea
        ref={labelField}
        aria-label="Label"
        rows={2}
        placeholder="Untitled"
        value={label}
        onFocus={(event) => {
          typed.current = null
          if (isUnnamed(idea)) event.currentTarget.select()
        }}
        onChange={(next) => {
          if (typed.current !== label) on.onRename()
          typed.current = next
          on.onLabel(next)
        }}
        onKeyDown={(event) => {
          if ((event.key !== 'Enter' && event.key !== 'Escape') || event.nativeEvent.isComposing) return
          event.preventDefault()
          event.stopPropagation()
          onDone()
        }}
      />
      <div className={styles.line}>
        <SelectField
          aria-label="Kind"
          value={kind}
          options={IDEA_KINDS.map((value) => ({ value, label: KINDS[value] }))}
          onChange={(next) => on.onKind(next as IdeaKind)}
        />
        <IconButton small icon="close" label="Close" onClick={onClose} />
      </div>
      {rationale && <p>{rationale}</p>}
      <Button small tone="soft" icon="auto_awesome" disabled={busy !== null} onClick={actions.expand}>
        {busy === 'expand' ? 'Expanding…' : 'Expand with AI'}
      </Button>
      {error && (
        <p role="alert" className={styles.wrong}>
          {error}
        </p>
      )}
      {pendingChildren.length > 1 && (
        <div className={styles.line}>
          <Button small icon="done_all" onClick={() => onDecideAll(true)}>
            Accept all
          </Button>
          <Button small tone="plain" onClick={() => onDecideAll(false)}>
            Reject all
          </Button>
        </div>
      )}
      <Button small tone="plain" icon="add" onClick={actions.addChild}>
        Add child
      </Button>
      <Button small tone="plain" icon="explore" onClick={actions.openCanvas}>
        {taskId ? 'Open its desk' : 'Open as a desk'}
      </Button>
      {!isRoot && kind !== 'task' && (
        <Button small tone="plain" icon="task_alt" onClick={actions.toTask}>
          Convert to a task
        </Button>
      )}
      <Button small tone="plain" icon="attach_file" onClick={actions.attach}>
        Attach a tool…
      </Button>
      {attached.length > 0 && (
        <ul aria-label="Attached tools">
          {attached.map((widget) => (
            <li key={widget.id}>
              <span>{widgetDisplayTitle(widget)}</span>
              <IconButton small icon="link_off" label="Detach" onClick={() => on.onDetach(widget.id)} />
            </li>
          ))}
        </ul>
      )}
      {agents}
    </aside>
  )
}
