// Work widgets that live in the drawing, each in the place that the stage keeps for it. One that is selected takes the pointer itself.
import { useEffect, useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import { useStore } from 'zustand'
import type { DrawDocV2, DrawWidget } from '../../../../shared/draw/doc/types.ts'
import { changeObjects } from '../../../../shared/draw/ops/objects.ts'
import { removeDrawObjects, walkDrawObjects } from '../../../../shared/draw/ops/tree.ts'
import { readEmbedDisplay, WorkWidgetEmbed } from '../../editorKit/index.ts'
import type { DrawStudioController } from '../core/studio.ts'
import styles from './DrawCanvas.module.css'
import type { DrawView } from './view.ts'

const widgetsIn = (doc: DrawDocV2): DrawWidget[] =>
  walkDrawObjects(doc).flatMap(({ node, parents }) =>
    node.type === 'widget' && !node.hidden && !parents.some(({ hidden }) => hidden) ? [node] : [],
  )

export function LiveWidgets({ studio, view }: { studio: DrawStudioController; view: DrawView }) {
  const doc = useStore(studio.store, (state) => state.doc)
  const readOnly = useStore(studio.store, (state) => state.readOnly)
  const chosen = useStore(studio.store, ({ selection }) => (selection.length === 1 ? selection[0] : undefined))
  const widgets = useMemo(() => widgetsIn(doc), [doc])
  // The stage makes their places a picture later.
  const [, setDrawn] = useState(0)
  const hasAny = widgets.length > 0
  useEffect(() => (hasAny ? view.onDrawn(() => setDrawn((count) => count + 1)) : undefined), [view, hasAny])
  return widgets.map((widget) => {
    const place = view.stage.elementOf(widget.id)
    if (!place) return null
    const isChosen = chosen === widget.id
    const change = (display: string) => {
      const { embedDisplay: _, ...rest } = widget
      const next: DrawWidget = display === 'object' ? { ...rest, embedDisplay: 'object' } : rest
      studio.history.commit(
        changeObjects(studio.doc(), new Set([widget.id]), () => next),
        'Work widget',
      )
    }
    return createPortal(
      <div className={styles.widget} data-own-pointer={isChosen ? '' : undefined} style={{ pointerEvents: isChosen ? 'auto' : 'none' }}>
        <WorkWidgetEmbed
          widgetId={widget.widgetId}
          display={readEmbedDisplay(widget.embedDisplay)}
          hostNoun="this drawing"
          {...(!readOnly && {
            onDisplayChange: change,
            onRemove: () => studio.history.commit(removeDrawObjects(studio.doc(), new Set([widget.id])), 'Delete'),
          })}
        />
      </div>,
      place,
      widget.id,
    )
  })
}
