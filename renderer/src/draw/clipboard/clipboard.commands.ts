// The clipboard in the Edit menu.
import { type DrawCommand, guardedRun, guardWhen } from '../core/commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { copyDrawingSelection, copySvgCode, cutDrawingSelection, pasteIntoDrawing } from './clipboard.ts'
import type { PasteMode } from './insert.ts'

/** The browser follows these keys with an event of its own, which brings more along than a command can read. */
function isClipboardKey(argument: unknown): boolean {
  const { ctrlKey, key, metaKey } = (argument ?? {}) as Partial<KeyboardEvent>
  return typeof key === 'string' && /^[cxv]$/i.test(key) && (!!ctrlKey || !!metaKey)
}
const hasSelection = guardWhen((editor) => editor.get().selection.length > 0, 'Select something to copy.')

function paste(id: string, label: string, icon: string, order: number, mode: PasteMode): DrawCommand {
  return {
    id: `edit.${id}`,
    label,
    icon,
    menu: { path: 'edit', order },
    ...guardedRun(
      () => undefined,
      (editor: DrawEditor, argument) => (mode === 'paste' && isClipboardKey(argument) ? undefined : pasteIntoDrawing(editor, mode)),
    ),
  }
}

export const commands: readonly DrawCommand[] = [
  {
    id: 'edit.cut',
    label: 'Cut',
    icon: 'content_cut',
    menu: { path: 'edit', order: 100 },
    ...guardedRun(hasSelection, (editor, argument) => (isClipboardKey(argument) ? undefined : cutDrawingSelection(editor))),
  },
  {
    id: 'edit.copy',
    label: 'Copy',
    icon: 'content_copy',
    menu: { path: 'edit', order: 101 },
    enabled: (editor) => hasSelection(editor) === undefined,
    disabledReason: hasSelection,
    run: (editor, argument) => (isClipboardKey(argument) ? undefined : copyDrawingSelection(editor)),
  },
  {
    id: 'edit.copySvgCode',
    label: 'Copy as SVG code',
    icon: 'code',
    menu: { path: 'edit', order: 102 },
    enabled: (editor) => hasSelection(editor) === undefined,
    disabledReason: hasSelection,
    run: copySvgCode,
  },
  paste('paste', 'Paste', 'content_paste', 110, 'paste'),
  paste('pasteInFront', 'Paste in front', 'flip_to_front', 111, 'front'),
  paste('pasteBehind', 'Paste behind', 'flip_to_back', 112, 'back'),
  paste('pasteInPlace', 'Paste in place', 'content_paste_go', 113, 'inPlace'),
  paste('pasteOnAllArtboards', 'Paste on all artboards', 'dynamic_feed', 114, 'allArtboards'),
]
