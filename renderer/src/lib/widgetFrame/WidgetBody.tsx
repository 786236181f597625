// The whole widget as its kind draws it. Until its body has loaded it shows the content at rest.
import { type ReactNode, Suspense } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { bodyOfKind } from '../widgetBodies.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { RestContent } from '../widgetPreview/RestContent.tsx'
import { WidgetBodyFrame } from './WidgetBodyFrame.tsx'
import { WidgetErrorBoundary } from './WidgetErrorBoundary.tsx'

/** The content at rest, inside the frame. */
export function WidgetAtRest({ widget, children }: { widget: Widget; children?: ReactNode }) {
  const body = bodyOfKind(widget.kind)
  const Header = body?.restHeader
  const Aside = body?.restAside
  return (
    <WidgetBodyFrame
      widget={widget}
      header={Header && <Header widget={widget} />}
      aside={Aside && <Aside widget={widget} />}
      atRest={body?.isWholeAtRest?.(widget) ? 'whole' : true}
    >
      {children ?? <RestContent widget={widget} />}
    </WidgetBodyFrame>
  )
}

/** A kind that this version does not know. It writes nothing, so the content stays as it is. */
export const UnknownKindWidget = ({ widget }: { widget: Widget }) => (
  <WidgetBodyFrame widget={widget} label="Unknown work widget" icon="help">
    This version cannot show a work widget of the kind “{widget.kind}”. Its content is kept.
  </WidgetBodyFrame>
)

/** `atRest`: the content without its life, for places that show many widgets at once. */
export function WidgetBody({ widget, atRest }: { widget: Widget; atRest?: boolean }) {
  const body = bodyOfKind(widget.kind)
  if (widget.kind === 'minimap') return null
  if (!body) return findWidgetKind(widget.kind) ? <WidgetAtRest widget={widget} /> : <UnknownKindWidget widget={widget} />
  if (atRest) return <WidgetAtRest widget={widget} />
  const Body = body.component
  return (
    // A body that fails outside its own frame still leaves the line by which the widget is moved and removed.
    <WidgetErrorBoundary
      key={widget.id}
      widgetId={widget.id}
      label={findWidgetKind(widget.kind)?.label}
      around={(panel) => <WidgetBodyFrame widget={widget}>{panel}</WidgetBodyFrame>}
    >
      <Suspense fallback={<WidgetAtRest widget={widget} />}>
        <Body widget={widget} />
      </Suspense>
    </WidgetErrorBoundary>
  )
}
