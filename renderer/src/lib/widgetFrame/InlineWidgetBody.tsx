// A widget's body in places that have a header of their own, or that show it without letting anybody change it.
import { Suspense } from 'react'
import type { Widget } from '../../../../shared/records/widget.ts'
import { bodyOfKind } from '../widgetBodies.ts'
import { findWidgetKind } from '../widgetKinds.ts'
import { RestContent } from '../widgetPreview/RestContent.tsx'
import { type Presentation, PresentationContext } from './surroundings.ts'
import { UnknownKindWidget, WidgetBody } from './WidgetBody.tsx'
import { WidgetBodyFrame } from './WidgetBodyFrame.tsx'
import { WidgetErrorBoundary } from './WidgetErrorBoundary.tsx'

/** The live body without its frame: for tiles, split panes and panels. */
export function InlineWidgetBody({ widget }: { widget: Widget }) {
  const { kind, id } = widget
  const body = bodyOfKind(kind)
  if (kind === 'minimap' || kind === 'section' || body?.inline === 'none') return null
  if (!body) return findWidgetKind(kind) ? <RestContent widget={widget} /> : <UnknownKindWidget widget={widget} />
  const Body = body.component
  return (
    <WidgetErrorBoundary key={id} widgetId={id} label={findWidgetKind(kind)?.label}>
      <Suspense
        fallback={
          <WidgetBodyFrame widget={widget} inline atRest>
            <RestContent widget={widget} />
          </WidgetBodyFrame>
        }
      >
        <Body widget={widget} inline={body.inline !== 'full'} />
      </Suspense>
    </WidgetErrorBoundary>
  )
}

const output: Presentation = { surface: 'embedded', display: 'data', editable: false }

/** What a widget shows, to be read only. */
export const WidgetOutputView = ({ widget }: { widget: Widget }) => (
  <PresentationContext value={output}>
    <div style={{ display: 'contents' }} inert>
      <WidgetBody widget={widget} />
    </div>
  </PresentationContext>
)
