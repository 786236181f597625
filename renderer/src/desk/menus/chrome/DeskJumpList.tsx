// The widgets of the desk that were touched last: a click leads there.
import { type MouseEvent, useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { formatTimeAgo } from '../../../../../shared/timeAgo.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { toneStyle } from '../../../lib/kit/tones.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { widgetDisplayTitle } from '../../../lib/widgetFrame/lookups.ts'
import { findWidgetKind } from '../../../lib/widgetKinds.ts'
import { centreWidget } from '../../canvas/views.ts'
import { NameField } from '../../frame/FrameControls.tsx'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { buildWidgetMenuContext } from '../actions.ts'
import { renameWidget } from '../objectActions.ts'
import { showDeskMenu } from '../openMenu.ts'
import styles from './DeskJumpList.module.css'

const MOST = 12

export function DeskJumpList({ onEditing }: { onEditing: (is: boolean) => void }) {
  const widgets = useWidgetStore(
    useShallow((state) =>
      state.widgets
        .filter(({ archived, kind }) => !archived && kind !== 'minimap')
        .sort((a, b) => b.updatedAt - a.updatedAt)
        .slice(0, MOST),
    ),
  )
  const [renaming, setRenaming] = useState<string | null>(null)
  const [inMenu, setInMenu] = useState(false)
  useEffect(() => onEditing(renaming !== null || inMenu), [renaming, inMenu, onEditing])
  if (!widgets.length) return null

  const jump = ({ id, pinned }: Widget) => {
    if (pinned) return
    centreWidget(id)
    useWidgetStore.getState().setActive(id)
  }
  const openRowMenu = (event: MouseEvent, widget: Widget) => {
    event.preventDefault()
    const contributions = widget.pinned
      ? []
      : [{ id: 'jump/show', opens: true, label: 'Show on the canvas', icon: 'my_location', onSelect: () => jump(widget) }]
    setInMenu(true)
    const options = { frame: { onRename: () => setRenaming(widget.id) }, contributions, renameFirst: true }
    showDeskMenu(buildWidgetMenuContext(widget, event, options), () => setInMenu(false))
  }
  const rename = ({ id }: Widget, title: string) => renameWidget(id, title).catch(tellNotSaved)
  return (
    <div className={styles.list} role="menu" aria-label="Jump to an item on this desk" data-testid="desk-jump-list">
      <p>Jump to · last touched</p>
      {widgets.map((widget) => {
        const { id, kind, pinned, updatedAt } = widget
        const entry = findWidgetKind(kind)
        const name = widgetDisplayTitle(widget)
        if (id === renaming) {
          return (
            <span key={id} className={styles.field} data-testid={`desk-jump-edit-${id}`}>
              <NameField
                start={widget.title}
                placeholder={entry?.label}
                onSave={(title) => rename(widget, title)}
                onDone={() => setRenaming(null)}
              />
            </span>
          )
        }
        const where = pinned ? 'pinned to the screen' : 'click to centre the camera here'
        return (
          <button
            key={id}
            type="button"
            role="menuitem"
            title={`${name} — ${where}; double-click to rename`}
            data-testid={`desk-jump-${id}`}
            onClick={() => jump(widget)}
            onDoubleClick={() => setRenaming(id)}
            onContextMenu={(event) => openRowMenu(event, widget)}
          >
            <SymbolIcon name={entry?.icon ?? 'apps'} size={16} style={toneStyle(entry?.tone)} />
            <span>{name}</span>
            {pinned && <SymbolIcon name="push_pin" size={14} />}
            <time>{formatTimeAgo(updatedAt).replace(/ ago$/, '')}</time>
          </button>
        )
      })}
    </div>
  )
}
