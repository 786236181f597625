// Buttons that open what floats above the screens: menus, questions and notices.
import { MENU, shortcutOf } from '../../../shared/commands.ts'
import { api } from '../lib/api/index.ts'
import { Button } from '../lib/kit/Button.tsx'
import { composeMenuGroups, type MenuAction } from '../lib/menu/items.ts'
import { openMenu } from '../lib/menu/openMenu.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { askForText, askToChoose, askToConfirm } from '../lib/prompt/prompts.ts'
import { openShortcuts } from '../lib/shortcuts/overlay.ts'
import { recordUndoWithToast } from '../lib/undo/undo.ts'

const say = (text: string) => showNotice({ text }, 4000)
const row = (id: keyof typeof MENU, more: Partial<MenuAction> = {}): MenuAction => {
  const { label, icon } = MENU[id] as { label: string; icon?: string }
  return { label, icon, shortcut: shortcutOf(id, api.platform), onClick: () => say(label), ...more }
}

const menu = () =>
  composeMenuGroups({
    object: [
      row('open'),
      row('rename', { icon: 'edit' }),
      { label: 'Show title', checked: true, onClick: () => say('Title') },
      { label: 'Open in OmbrixCells', entity: { kind: 'app', id: 'sheets' }, onClick: () => say('Cells') },
    ],
    clipboard: [row('copy'), row('paste', { disabled: true, hint: 'Nothing to paste' }), row('duplicate')],
    arrange: [row('bringToFront'), row('sendToBack'), row('group', { disabled: true, hint: 'Select two or more work widgets first' })],
    ombrix: [row('askAssistAboutThis')],
    more: [row('share', { icon: 'share' }), row('versionHistory', { icon: 'history' })],
    destructive: [row('moveToTrash')],
  })

const nothing = async () => {}

export function Openers() {
  return (
    <>
      <Button data-testid="open-menu" onClick={(event) => openMenu(event.currentTarget, menu(), { testid: 'gallery-menu' })}>
        Menu
      </Button>
      <Button
        onClick={() => askForText({ title: 'Rename desk', initial: 'Mill Lane', confirmLabel: 'Rename' }).then((text) => say(`${text}`))}
      >
        Text
      </Button>
      <Button
        onClick={() =>
          askForText({ title: 'Add a comment', placeholder: 'What would help?', multiline: true, confirmLabel: 'Add comment' })
        }
      >
        Long text
      </Button>
      <Button
        onClick={() =>
          askToConfirm({
            title: 'Remove section “Kiln”?',
            body: 'Its 3 work widgets will remain on the canvas.',
            confirmLabel: 'Remove section',
            danger: true,
          }).then((yes) => say(String(yes)))
        }
      >
        Confirm
      </Button>
      <Button
        onClick={() =>
          askToChoose({
            title: 'Where should this go?',
            choices: [
              { value: 'desk', label: 'This desk', hint: 'Beside what you have selected' },
              { value: 'room', label: 'A new desk in Mill Lane' },
              { value: 'team', label: 'The team’s desk', hint: 'You are offline', disabled: true },
            ],
          })
        }
      >
        Choose
      </Button>
      <Button onClick={() => showNotice({ text: 'Saved to “Mill Lane”.', action: { label: 'Open desk', run: () => say('Opened') } })}>
        Notice
      </Button>
      <Button
        onClick={() =>
          showNotice({
            text: 'Could not add that to the desk: the web page did not answer in time. Your selection is still on the clipboard, so that you can paste it.',
            icon: 'warning',
          })
        }
      >
        Warning
      </Button>
      <Button
        onClick={() => recordUndoWithToast({ label: 'Remove “Kiln”', toast: 'Moved “Kiln” to the Trash', undo: nothing, redo: nothing })}
      >
        Undo
      </Button>
      <Button onClick={openShortcuts}>Shortcuts</Button>
    </>
  )
}
