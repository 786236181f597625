// The dialog that the state names.
import { OfficeDialog } from '../../editorKit/index.ts'
import type { DrawEditor } from '../core/editor.ts'
import { dialogById } from '../core/registry.ts'
import { useDraw } from './controls.tsx'

const NONE = {}

export function DrawDialogs({ editor }: { editor: DrawEditor }) {
  const open = useDraw(editor, (state) => state.dialog)
  const dialog = open && dialogById(open.id)
  if (!dialog) return null
  const { besideWork, Body, title, width } = dialog
  const props = open.props ?? NONE
  const close = () => {
    editor.set({ dialog: null })
    editor.ui.focus()
  }
  return (
    <OfficeDialog
      title={typeof title === 'function' ? title(props) : title}
      onClose={close}
      {...(width && { width })}
      {...(besideWork && { besideWork })}
    >
      <Body editor={editor} props={props} onClose={close} />
    </OfficeDialog>
  )
}
