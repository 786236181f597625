// The dialogs of a deck: starter slides, those of its elements, and what keeps others from understanding it.
import { useMemo } from 'react'
import { checkDeckAccessibility } from '../../../../shared/slides/accessibility.ts'
import { STARTER_SLIDES } from '../../../../shared/slides/starters.ts'
import type { Slide } from '../../../../shared/slides/types.ts'
import { type EditorCommand, KeyboardShortcutsDialog } from '../../editorKit/index.ts'
import { ElementDialogs, elementsTarget, keptElementsTarget, SlideView, useFocusAfterDialog } from '../../elements/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useEditorSnippets } from '../../snippets/index.ts'
import { AiSlidesDialog } from '../ai/AiSlidesDialog.tsx'
import styles from './editor.module.css'
import { slideOf, useSlides, useSlidesSession, useTheme } from './session.ts'
import { addSlideFromTemplate } from './slideList.ts'

const SHORTCUTS = ['undo', 'redo', 'dup', 'find', 'find-replace', 'group', 'ungroup', 'bold', 'italic', 'underline']

export function SlidesDialogs({ commands }: { commands: ReadonlyMap<string, EditorCommand> }) {
  const session = useSlidesSession()
  const open = useSlides((state) => state.dialog)
  const element = useSlides((state) => slideOf(state)?.elements.find(({ id }) => id === state.dialog?.elementId))
  const close = () => session.closeDialog()
  useEditorSnippets({
    of: session,
    noun: 'deck',
    readOnly: session.readOnly,
    host: 'slide',
    target: ({ kind }) => (kind === 'slide' ? keptElementsTarget(session) : elementsTarget(session)),
  })
  useFocusAfterDialog(session, !!open)
  switch (open?.id) {
    case 'templates':
      return (
        <TemplateGallery
          onClose={close}
          onPick={(id) => {
            close()
            addSlideFromTemplate(session, id)
          }}
        />
      )
    case 'accessibility':
      return <AccessibilityDialog onClose={close} />
    case 'ai':
      return <AiSlidesDialog onClose={close} />
    case 'shortcuts':
      return <KeyboardShortcutsDialog commands={SHORTCUTS.flatMap((id) => commands.get(`sl-${id}`) ?? [])} onClose={close} />
    default:
      return <ElementDialogs session={session} open={open} element={element} />
  }
}

export function TemplateGallery({ onPick, onClose }: { onPick: (id: string) => void; onClose: () => void }) {
  const theme = useTheme()
  const slides = useMemo(
    () =>
      STARTER_SLIDES.map((starter) => ({
        starter,
        slide: {
          id: `preview-${starter.id}`,
          notes: '',
          elements: starter.build(theme),
          background: { type: 'solid', color: theme.background },
          schemaVersion: 2,
        } satisfies Slide,
      })),
    [theme],
  )
  return (
    <Dialog
      title="Pick a starter slide"
      width={790}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="slides-templates"
      onClose={onClose}
    >
      <div className={styles.gallery}>
        {slides.map(({ starter: { id, name, description }, slide }) => (
          <button key={id} type="button" data-testid={`slides-template-${id}`} onClick={() => onPick(id)}>
            <SlideView slide={slide} theme={theme} width={232} />
            <strong>{name}</strong>
            <small>{description}</small>
          </button>
        ))}
      </div>
    </Dialog>
  )
}

function AccessibilityDialog({ onClose }: { onClose: () => void }) {
  const deck = useSlides((state) => state.deck)
  const issues = useMemo(() => checkDeckAccessibility(deck), [deck])
  return (
    <Dialog
      title="Accessibility"
      width={460}
      corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      testId="slides-a11y"
      onClose={onClose}
    >
      <ul className={styles.issues}>
        {issues.map(({ severity, message }) => (
          <li key={message} data-severity={severity}>
            <SymbolIcon name={severity === 'error' ? 'error_outline' : 'warning'} size={18} />
            {message}
          </li>
        ))}
        {!issues.length && (
          <li>
            <SymbolIcon name="check_circle" size={18} />
            Every picture has a description and every slide a title.
          </li>
        )}
      </ul>
    </Dialog>
  )
}
