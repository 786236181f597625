// One widget and nothing else. It leaves its place on the desk for that time, so that there is never a second copy of what is typed.
import { type CSSProperties, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { rememberFocus } from '../../lib/kit/focusBack.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { skipTo } from '../../lib/kit/skipTo.ts'
import { useWidget, useWidgetStore } from '../../lib/stores/widgets.ts'
import { type InsertTarget, type OuterFrame, OuterFrameContext } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBody } from '../../lib/widgetFrame/WidgetBody.tsx'
import { paneFitOfKind } from '../../lib/widgetKinds.ts'
import { openWidgetMenu } from '../menus/openMenu.ts'
import { FrameTitle } from './FrameControls.tsx'
import styles from './FullView.module.css'
import { frameMenuHooks } from './frameMenu.ts'

/** `isOverList`: the canvas, which has keys of its own for this, is covered by another view of the desk. */
export function FullView({ isOverList }: { isOverList: boolean }) {
  const id = useWidgetStore((state) => state.focusedWidgetId)
  return id && <Shown key={id} id={id} takesKeys={isOverList} />
}

/** Or they would go on behind it, unseen. */
function useKeys(paper: RefObject<HTMLElement | null>, takesKeys: boolean) {
  const [giveBack] = useState(() => (takesKeys ? rememberFocus() : null))
  useEffect(() => {
    const own = paper.current
    if (!own) return
    if (!giveBack) return document.activeElement === document.body ? skipTo(own) : undefined
    if (!own.contains(document.activeElement)) own.focus()
    return () => giveBack(own)
  }, [paper, giveBack])
}

const leave = () => useWidgetStore.getState().setFocused(null)
const Close = () => <IconButton small iconSize={16} icon="close_fullscreen" label="Back to the desk" onClick={leave} />

function Shown({ id, takesKeys }: { id: string; takesKeys: boolean }) {
  const widget = useWidget(id)
  const paper = useRef<HTMLDivElement>(null)
  useKeys(paper, takesKeys)
  const insertTarget = useRef<InsertTarget | null>(null)
  const outer = useMemo<OuterFrame>(
    () => ({
      Title: FrameTitle,
      Controls: Close,
      openMenu(at, { rows: contributions, ...detail } = {}) {
        const latest = useWidgetStore.getState().widgets.find((one) => one.id === id)
        if (latest) openWidgetMenu(latest, at, frameMenuHooks(latest, insertTarget.current), { ...detail, contributions })
      },
      setInsertTarget(target) {
        insertTarget.current = target
      },
    }),
    [id],
  )
  if (!widget) return null
  const style: CSSProperties = {
    ...(paneFitOfKind(widget.kind) === 'center' && { width: widget.width, height: widget.height }),
    ...(widget.color && { '--paper': widget.color }),
  }
  return (
    <div className={styles.cover} data-full-view data-edge-pan-quiet data-desk-view-host>
      <div
        ref={paper}
        tabIndex={takesKeys ? -1 : undefined}
        className={styles.paper}
        style={style}
        data-widget-id={id}
        data-widget-kind={widget.kind}
        data-no-drag
      >
        <OuterFrameContext value={outer}>
          <WidgetBody widget={widget} />
        </OuterFrameContext>
      </div>
    </div>
  )
}
