// The dialogs of a design.
import { lazy, Suspense, useEffect } from 'react'
import { refreshBrandSwatches } from '../../../../shared/design/swatches.ts'
import { type EditorCommand, KeyboardShortcutsDialog, SnippetPicker } from '../../editorKit/index.ts'
import { ChartLinkDialog, CropDialog, placeWidget } from '../../elements/index.ts'
import { BrandKitDialog } from '../brand/BrandKitDialog.tsx'
import { designAdditions } from './additions.ts'
import { insertDesignSnippet, snippetWords } from './files.ts'
import { chosenOf, useDesign, useDesignSession } from './session.ts'

const WidgetPicker = lazy(async () => ({ default: (await import('../../files/index.ts')).WorkWidgetPickerDialog }))

const SHORTCUTS = [
  'undo',
  'redo',
  'duplicate',
  'delete',
  'select-all',
  'find',
  'find-replace',
  'group',
  'ungroup',
  'bold',
  'italic',
  'underline',
]
/** What the hand does, beside the keys. */
const GESTURES = [
  ['Drag from a ruler', 'adds a guide'],
  ['Click a guide', 'removes it'],
  ['Page number in a master', '{#}'],
  ['Total page count', '{pages}'],
] as const

export function DesignDialogs({ commands }: { commands: ReadonlyMap<string, EditorCommand> }) {
  const session = useDesignSession()
  const open = useDesign((state) => state.dialog)
  const element = useDesign((state) => chosenOf(state).find(({ id }) => id === state.dialog?.elementId))
  const close = () => session.closeDialog()
  const isOpen = !!open
  useEffect(() => {
    if (!isOpen) return
    // Only once the dialog is gone: it keeps the keys inside, and gives them back to the button that called it.
    return () => session.focus()
  }, [isOpen, session])
  switch (open?.id) {
    case 'crop':
      return element?.type === 'image' && <CropDialog element={element} />
    case 'chart-link':
      return element?.type === 'chart' && <ChartLinkDialog element={element} />
    case 'brand':
      return (
        <BrandKitDialog
          onClose={close}
          onSaved={(kit) => {
            session.setKit(kit)
            session.changeDesign((design) => refreshBrandSwatches(design, kit))
          }}
        />
      )
    case 'widget':
      return (
        <Suspense>
          <WidgetPicker
            onClose={close}
            onPick={(widgetId) => {
              close()
              void placeWidget(session, widgetId)
            }}
          />
        </Suspense>
      )
    case 'snippet':
      return (
        <SnippetPicker
          kind="design"
          wordsOf={snippetWords}
          onPick={(snippet) => insertDesignSnippet(session, snippet)}
          onClose={close}
          testid="design-snippets"
        />
      )
    case 'shortcuts':
      return (
        <KeyboardShortcutsDialog commands={SHORTCUTS.flatMap((id) => commands.get(`ds-${id}`) ?? [])} more={GESTURES} onClose={close} />
      )
    case undefined:
      return null
    default: {
      const Added = designAdditions().flatMap(({ dialogs }) => dialogs?.[open?.id ?? ''] ?? [])[0]
      return Added ? <Added onClose={close} /> : null
    }
  }
}
