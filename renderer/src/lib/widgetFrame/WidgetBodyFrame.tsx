// The frame that the body of a widget draws around itself: a line that names it, and below it the content, which scrolls by itself.
// On the desk that line holds the widget's buttons and is what it is moved by.
import { type CSSProperties, type ReactNode, useContext, useEffect } from 'react'
import { createPortal } from 'react-dom'
import type { Widget } from '../../../../shared/records/widget.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { join } from '../kit/join.ts'
import { type Tone, toneStyle } from '../kit/tones.ts'
import { findWidgetKind, givenTitle } from '../widgetKinds.ts'
import { type InsertTarget, PaneAsideContext, useOuterFrame, usePresentation } from './surroundings.ts'
import styles from './WidgetBodyFrame.module.css'
import { WidgetErrorBoundary } from './WidgetErrorBoundary.tsx'

export interface WidgetBodyFrameProps {
  widget: Widget
  /** What the header says when the widget has no title; the name of its kind unless given. */
  label?: string
  /** The kind's own icon and tone unless given. */
  icon?: string
  accent?: Tone
  /** Takes the place of icon and name: colours of a sticky, the address of a site. */
  header?: ReactNode
  /** Before the buttons of the frame: a count, a switch. */
  aside?: ReactNode
  insertTarget?: InsertTarget | null
  /** The place around it has a header of its own: only the content is drawn. */
  inline?: boolean
  /** Runs to the edges: tables, pages, pictures. */
  flush?: boolean
  /** A picture of the content, until the body is there; a "whole" one lacks nothing that can be seen. */
  atRest?: boolean | 'whole'
  className?: string
  style?: CSSProperties
  children?: ReactNode
}

export function WidgetBodyFrame(props: WidgetBodyFrameProps) {
  const { widget, label, icon, accent, header, aside, insertTarget = null, inline, flush, atRest, className, style, children } = props
  const outer = useOuterFrame()
  const { display } = usePresentation()
  const kind = findWidgetKind(widget.kind)
  const name = givenTitle(widget.title) || label || kind?.label || widget.kind

  useEffect(() => {
    if (!outer || !insertTarget) return
    outer.setInsertTarget(insertTarget)
    return () => outer.setInsertTarget(null)
  }, [outer, insertTarget])

  const content = (
    <WidgetErrorBoundary key={widget.id} widgetId={widget.id} label={kind?.label}>
      {children}
    </WidgetErrorBoundary>
  )
  const paneAside = useContext(PaneAsideContext)
  const isAlone = inline || display === 'data'
  const body = (
    <div
      className={join(styles.body, isAlone && styles.alone, flush && styles.flush, atRest && styles.atRest, className)}
      style={style}
      data-widget-body
      data-at-rest={atRest || undefined}
      {...insertTarget?.bodyProps}
    >
      {content}
    </div>
  )
  if (isAlone && paneAside && aside) {
    return (
      <>
        {createPortal(aside, paneAside)}
        {body}
      </>
    )
  }
  if (isAlone) return body
  return (
    <>
      <header className={styles.header} data-widget-header>
        {header ?? (
          <>
            <SymbolIcon name={icon ?? kind?.icon ?? 'apps'} size={16} style={toneStyle(accent ?? kind?.tone)} />
            {outer ? <outer.Title id={widget.id} label={name} /> : <span className={styles.title}>{name}</span>}
          </>
        )}
        <span className={join(styles.space, !header && styles.named)} />
        {aside}
        {outer && <outer.Controls id={widget.id} keepRoom={!!(header || aside)} />}
      </header>
      {body}
    </>
  )
}
