// Lets the user choose what to show inside a document.
import type { Editor } from '@tiptap/core'
import { lazy } from 'react'
import { LateDialog } from '../../lib/kit/LateDialog.tsx'
import { showNotice } from '../../lib/notice/notices.ts'

const WidgetPicker = lazy(async () => ({ default: (await import('../../files/index.ts')).WorkWidgetPickerDialog }))
const DocumentPicker = lazy(async () => ({ default: (await import('../../files/index.ts')).OfficeFilePickerDialog }))

interface PickerProps {
  editor: Editor
  onClose: () => void
}

export function PickWidget({ editor, onClose }: PickerProps) {
  return (
    <LateDialog>
      <WidgetPicker
        onClose={onClose}
        onPick={(widgetId) => {
          onClose()
          editor.chain().focus().insertWidgetEmbed(widgetId).run()
        }}
      />
    </LateDialog>
  )
}

export function PickDocument({ editor, documentId, onClose }: PickerProps & { documentId: string }) {
  return (
    <LateDialog>
      <DocumentPicker
        onClose={onClose}
        onPick={({ id }) => {
          onClose()
          if (id === documentId) showNotice({ text: 'A document cannot be put into itself.', icon: 'info' }, 8000)
          else editor.chain().focus().insertWidgetEmbed(`doc:${id}`).run()
        }}
      />
    </LateDialog>
  )
}
