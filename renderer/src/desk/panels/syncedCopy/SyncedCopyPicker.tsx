// Brings a widget of another desk onto this one, linked to the original: first the desk, then the widget.
import { useEffect, useState } from 'react'
import type { Node } from '../../../../../shared/records/node.ts'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { fromWidgetFileRef } from '../../../../../shared/widgetFiles.ts'
import { api } from '../../../lib/api/index.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Dialog } from '../../../lib/kit/Dialog.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { Row } from '../../../lib/kit/Row.tsx'
import { takeFirst } from '../../../lib/kit/takeFirst.ts'
import { findWords } from '../../../lib/page/FindField.tsx'
import { listOpenDesks } from '../../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../../lib/stores/nodes.ts'
import { useWidgetFilePlacements } from '../../../lib/stores/widgetFiles.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { bringSyncedCopy, isBringable } from './bringCopy.ts'
import styles from './SyncedCopyPicker.module.css'

interface Props {
  targetTaskId: string
  onClose: () => void
}

export function SyncedCopyPicker({ targetTaskId, onClose }: Props) {
  const [desk, setDesk] = useState<Node | null>(null)
  const close = <IconButton icon="close" label="Close" onClick={onClose} />
  const title = desk ? (
    <span className={styles.title}>
      <IconButton icon="arrow_back" label="Back to tasks" onClick={() => setDesk(null)} />
      Pick a work widget from “{desk.title || '(untitled task)'}”
    </span>
  ) : (
    'Bring a synced work widget'
  )
  return (
    <Dialog title={title} label="Bring a synced work widget" width={460} testId="sync-widget-picker" corner={close} onClose={onClose}>
      <p className={styles.sub}>
        {desk ? 'A live-linked copy lands on your canvas.' : 'Choose where to copy from — the copy stays in sync with the original.'}
      </p>
      {desk ? (
        <Widgets desk={desk} targetTaskId={targetTaskId} onClose={onClose} />
      ) : (
        <Desks targetTaskId={targetTaskId} onPick={setDesk} />
      )}
    </Dialog>
  )
}

function Desks({ targetTaskId, onPick }: { targetTaskId: string; onPick: (desk: Node) => void }) {
  const nodes = useNodeStore((state) => state.nodes)
  const [search, setSearch] = useState('')
  const isSought = findWords(search)
  const desks = listOpenDesks(nodes).filter(({ id, title }) => id !== targetTaskId && isSought(title))
  const roomOf = ({ parentId }: Node) => nodes.find(({ id, kind }) => id === parentId && kind === 'folder')?.title
  return (
    <>
      <input
        // biome-ignore lint/a11y/noAutofocus: the dialog is for searching
        autoFocus
        type="search"
        className="zv-field"
        placeholder="Search tasks…"
        aria-label="Search tasks"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
        onKeyDown={takeFirst}
      />
      <div className={styles.list}>
        {desks.map((desk) => (
          <Row
            key={desk.id}
            icon="task_alt"
            label={desk.title || '(untitled task)'}
            detail={roomOf(desk)}
            end={<SymbolIcon name="chevron_right" size={16} />}
            data-testid={`sync-pick-task-${desk.id}`}
            onClick={() => onPick(desk)}
          />
        ))}
        {!desks.length && <p className={styles.none}>No other desks to bring from.</p>}
      </div>
    </>
  )
}

function Widgets({ desk, targetTaskId, onClose }: Props & { desk: Node }) {
  const [widgets, setWidgets] = useState<readonly Widget[] | null>(null)
  const [bringing, setBringing] = useState<string | null>(null)
  useEffect(() => {
    let left = false
    api.widgets.listByTask(desk.id).then(
      (list) => !left && setWidgets(list.filter(isBringable)),
      () => !left && setWidgets([]),
    )
    return () => {
      left = true
    }
  }, [desk.id])
  const bring = async (widget: Widget) => {
    setBringing(widget.id)
    try {
      await bringSyncedCopy(widget, targetTaskId)
      onClose()
    } catch {
      tellNotSaved()
      setBringing(null)
    }
  }
  if (!widgets) return <p className={styles.none}>Loading…</p>
  if (!widgets.length) return <p className={styles.none}>No bringable work widgets on that desk.</p>
  return (
    <div className={styles.list}>
      {widgets.map((widget) => (
        <WidgetRow key={widget.id} widget={widget} bringing={bringing} onBring={() => void bring(widget)} />
      ))}
    </div>
  )
}

interface WidgetRowProps {
  widget: Widget
  /** The one that is on its way. */
  bringing: string | null
  onBring: () => void
}

function WidgetRow({ widget, bringing, onBring }: WidgetRowProps) {
  const { id, syncGroupId } = widget
  const fileId = fromWidgetFileRef(syncGroupId)
  const desks = useWidgetFilePlacements(fileId)
  const kind = findWidgetKind(widget.kind)
  const label = kind?.label ?? widget.kind
  // Every widget has a file of its own; it is synced once that stands on a second desk.
  const isSynced = fileId ? (desks?.length ?? 0) > 1 : !!syncGroupId
  return (
    <Row
      icon={kind?.icon ?? 'widgets'}
      tone={kind?.tone}
      label={widget.title || label}
      detail={isSynced ? `${label} · already synced` : label}
      end={<SymbolIcon name={bringing === id ? 'hourglass_top' : 'add_link'} size={16} />}
      disabled={bringing !== null}
      data-testid={`sync-pick-widget-${id}`}
      onClick={onBring}
    />
  )
}
