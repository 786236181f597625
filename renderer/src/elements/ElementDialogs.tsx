// The dialogs that every editor of elements has: what is cut off a picture, the sheet behind a chart, a work widget to put in.
import { lazy, useEffect } from 'react'
import type { SlideElement } from '../../../shared/slides/types.ts'
import { LateDialog } from '../lib/kit/LateDialog.tsx'
import { placeWidget } from './place.ts'
import type { ElementSession, ElementState } from './session.ts'
import { ChartLinkDialog } from './strips/ChartLinkDialog.tsx'
import { CropDialog } from './strips/CropDialog.tsx'

const WidgetPicker = lazy(async () => ({ default: (await import('../files/index.ts')).WorkWidgetPickerDialog }))

interface ElementDialogsProps<State extends ElementState, Step> {
  session: ElementSession<State, Step>
  open: ElementState['dialog']
  element: SlideElement | undefined
}

/** The keys come back to the page, once the dialog is gone: it keeps them inside, and gives them to the button that called it. */
export function useFocusAfterDialog(session: { focus: () => void }, isOpen: boolean): void {
  useEffect(() => (isOpen ? () => session.focus() : undefined), [isOpen, session])
}

export function ElementDialogs<State extends ElementState, Step>({ session, open, element }: ElementDialogsProps<State, Step>) {
  const close = () => session.closeDialog()
  if (open?.id === 'crop') return element?.type === 'image' && <CropDialog element={element} />
  if (open?.id === 'chart-link') return element?.type === 'chart' && <ChartLinkDialog element={element} />
  if (open?.id !== 'widget') return null
  return (
    <LateDialog>
      <WidgetPicker
        onClose={close}
        onPick={(widgetId) => {
          close()
          void placeWidget(session, widgetId)
        }}
      />
    </LateDialog>
  )
}
