// The dialogs of a design.
import { refreshBrandSwatches } from '../../../../shared/design/swatches.ts'
import type { SlideElement } from '../../../../shared/slides/types.ts'
import { type EditorCommand, KeyboardShortcutsDialog } from '../../editorKit/index.ts'
import { ElementDialogs, useFocusAfterDialog } from '../../elements/index.ts'
import { useEditorSnippets } from '../../snippets/index.ts'
import { BrandKitDialog } from '../brand/BrandKitDialog.tsx'
import { designAdditions } from './additions.ts'
import { snippetTarget } from './clipboard.ts'
import { refreshLogo } from './place.ts'
import { chosenOf, useDesign, useDesignSession } from './session.ts'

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
  useFocusAfterDialog(session, !!open)
  useEditorSnippets({
    of: session,
    noun: 'design',
    readOnly: session.readOnly,
    host: 'design',
    target: ({ kind }) => snippetTarget(session, kind),
  })
  switch (open?.id) {
    case 'brand':
      return (
        <BrandKitDialog
          onClose={close}
          onSaved={(kit) => {
            session.setKit(kit)
            session.changeDesign((design) => refreshBrandSwatches(design, kit))
            void refreshLogo(session)
          }}
        />
      )
    case 'shortcuts':
      return (
        <KeyboardShortcutsDialog commands={SHORTCUTS.flatMap((id) => commands.get(`ds-${id}`) ?? [])} more={GESTURES} onClose={close} />
      )
    default: {
      const Added = designAdditions().flatMap(({ dialogs }) => dialogs?.[open?.id ?? ''] ?? [])[0]
      return Added ? (
        <Added onClose={close} />
      ) : (
        <ElementDialogs session={session} open={open} element={element as SlideElement | undefined} />
      )
    }
  }
}
