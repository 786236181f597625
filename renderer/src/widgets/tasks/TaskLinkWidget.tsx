// A small card that points at another desk, and begins five minutes on it.
import { useCallback, useRef, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { findNamed } from '../../lib/page/FindField.tsx'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { playPowerUp } from '../../lib/sound/sounds.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { giveBackHeight, useAutoHeight } from '../../lib/widgetFrame/useAutoHeight.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { duePill } from './duePill.ts'
import styles from './TaskLinkWidget.module.css'
import { useMinute } from './useMinute.ts'

const FIVE_MINUTES = 300
const MOST = 50

export default function TaskLinkWidget({ widget, inline }: WidgetBodyProps) {
  const linkedId = widget.content.trim()
  const nodes = useNodeStore((state) => state.nodes)
  const desk = linkedId ? nodes.find(({ id, kind }) => id === linkedId && kind === 'task') : undefined
  const link = (content: string) =>
    useWidgetStore
      .getState()
      .update(widget.id, { content })
      .catch(() => showNotice({ text: 'The link could not be saved. Please try again.', icon: 'error' }, 8000))
  const scroller = useRef<HTMLElement>(null)
  const area = useCallback((element: HTMLElement | null) => {
    scroller.current = element?.closest<HTMLElement>('[data-widget-body]') ?? null
  }, [])
  useAutoHeight(widget, scroller, { disabled: inline || !!linkedId })
  const point = (deskId: string) => {
    giveBackHeight(widget.id)
    return link(deskId)
  }
  return (
    <WidgetBodyFrame widget={widget} inline={inline}>
      <i ref={area} hidden />
      {desk && <Linked desk={desk} nodes={nodes} />}
      {!desk && linkedId && nodes.length > 0 && (
        <div className={styles.broken}>
          <SymbolIcon name="link_off" size={18} />
          <p>Referenced desk was deleted or moved.</p>
          <Button small onClick={() => link('')}>
            Point it somewhere else
          </Button>
        </div>
      )}
      {!linkedId && <DeskPicker nodes={nodes} ownDesk={widget.taskId} onPick={point} />}
    </WidgetBodyFrame>
  )
}

function pathOf(desk: Node, nodes: readonly Node[]): string[] {
  const titles: string[] = []
  const seen = new Set([desk.id])
  for (let at = nodes.find(({ id }) => id === desk.parentId); at && !seen.has(at.id); at = nodes.find(({ id }) => id === at?.parentId)) {
    seen.add(at.id)
    titles.unshift(at.title || 'Untitled')
  }
  return titles
}

function Linked({ desk, nodes }: { desk: Node; nodes: readonly Node[] }) {
  const now = useMinute()
  const isDone = desk.status === 'done'
  const isUnderWay = desk.status === 'in_progress'
  const due = duePill(desk.dueDate, now)
  const path = pathOf(desk, nodes)
  const open = () => openDeskById(desk.id)
  const begin = async () => {
    playPowerUp()
    try {
      await useFocusSessionStore.getState().start(desk.id, FIVE_MINUTES, '5min')
      if (desk.status === 'open') await useNodeStore.getState().update(desk.id, { status: 'in_progress' })
    } catch (error) {
      console.error('[tasks] a focus session could not begin', error)
      showNotice({ text: 'The focus session could not be started. Please try again.', icon: 'error' }, 8000)
    }
    open()
  }
  return (
    <div className={styles.card}>
      <SymbolIcon
        name={isUnderWay ? 'play_arrow' : 'task_alt'}
        filled={isUnderWay || undefined}
        size={18}
        className={join(isDone && styles.good, isUnderWay && styles.underWay)}
      />
      <div className={styles.words}>
        <button type="button" className={join(styles.title, isDone && styles.done)} data-tip="Open this desk" onClick={open}>
          {desk.title || 'Untitled desk'}
        </button>
        {path.length > 0 && (
          <p className={styles.path}>
            {path.map((title, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two rooms may have the same name
              <span key={at}>
                {at > 0 && <SymbolIcon name="chevron_right" size={12} />}
                {title}
              </span>
            ))}
          </p>
        )}
      </div>
      {due && (
        <Chip tone={due.tone} bare={!due.tone}>
          {due.text}
        </Chip>
      )}
      <div className={styles.actions}>
        <Button small icon="play_arrow" disabled={isDone} data-tip="Start a 5-minute focus session on this desk" onClick={begin}>
          5 min
        </Button>
        <Button small data-tip="Open this desk" onClick={open}>
          Open
        </Button>
      </div>
    </div>
  )
}

function DeskPicker({ nodes, ownDesk, onPick }: { nodes: readonly Node[]; ownDesk: string; onPick: (id: string) => unknown }) {
  const [search, setSearch] = useState('')
  const { editable } = usePresentation()
  const tasks = new Set(nodes.filter(({ kind }) => kind === 'task').map(({ id }) => id))
  // A task of a desk is no desk, though it may have one.
  const desks = nodes.filter(({ id, archived, parentId }) => tasks.has(id) && !archived && id !== ownDesk && !tasks.has(parentId ?? ''))
  const found = findNamed(desks, search, ({ title }) => title).slice(0, MOST)
  if (!editable) {
    return (
      <div className={styles.picker}>
        <small>Nothing linked yet</small>
      </div>
    )
  }
  return (
    <div className={styles.picker}>
      <p>Which desk should this point at?</p>
      <input
        className="zv-field"
        placeholder="Search desks…"
        aria-label="Search desks"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      <ul>
        {found.map(({ id, title }) => (
          <li key={id}>
            <button type="button" onClick={() => onPick(id)}>
              <SymbolIcon name="desk" size={16} />
              {title || 'Untitled desk'}
            </button>
          </li>
        ))}
      </ul>
      {!found.length && <small>{desks.length ? 'No desk matches that.' : 'No desks yet.'}</small>}
    </div>
  )
}
