// A work widget in a pane: its live body, with the menu that it has on the desk.
import { type CSSProperties, type MouseEvent, useMemo, useRef } from 'react'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { widgetById } from '../../../lib/stores/widgets.ts'
import { isEditableTarget } from '../../../lib/widgetFrame/bodyHelpers.ts'
import { InlineWidgetBody } from '../../../lib/widgetFrame/InlineWidgetBody.tsx'
import {
  type InsertTarget,
  type OuterFrame,
  OuterFrameContext,
  type Presentation,
  PresentationContext,
} from '../../../lib/widgetFrame/surroundings.ts'
import { paneFitOfKind } from '../../../lib/widgetKinds.ts'
import { FrameTitle } from '../../frame/FrameControls.tsx'
import { frameMenuHooks } from '../../frame/frameMenu.ts'
import { openWidgetMenu } from '../../menus/openMenu.ts'
import styles from './SplitGrid.module.css'

/** The pane decides about its size, not what is written in it. */
const inPane: Presentation = { surface: 'embedded', display: 'object', editable: true }

export function PaneWidget({ widget }: { widget: Widget }) {
  const { id, kind, color } = widget
  const insertTarget = useRef<InsertTarget | null>(null)
  const outer = useMemo<OuterFrame>(
    () => ({
      Title: FrameTitle,
      Controls: () => null,
      openMenu(at, { rows: contributions, ...detail } = {}) {
        const latest = widgetById(id)
        if (!latest) return
        // A new name is written in the header that the widget has on the desk, which a pane does without.
        const { onRename: _, ...hooks } = frameMenuHooks(latest, insertTarget.current)
        openWidgetMenu(latest, at, hooks, { ...detail, contributions })
      },
      setInsertTarget(target) {
        insertTarget.current = target
      },
    }),
    [id],
  )
  const onContextMenu = (event: MouseEvent) => {
    if (event.defaultPrevented || isEditableTarget(event.target)) return
    event.preventDefault()
    outer.openMenu(event)
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the dock's tile opens the same menu by key
    <div
      className={paneFitOfKind(kind) === 'center' ? styles.card : styles.whole}
      style={color ? ({ '--paper': color } as CSSProperties) : undefined}
      data-widget-id={id}
      data-widget-kind={kind}
      onContextMenu={onContextMenu}
    >
      <PresentationContext value={inPane}>
        <OuterFrameContext value={outer}>
          <InlineWidgetBody widget={widget} />
        </OuterFrameContext>
      </PresentationContext>
    </div>
  )
}
