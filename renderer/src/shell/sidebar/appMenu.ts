// What a right-click on an application offers.
import { MENU } from '../../../../shared/commands.ts'
import type { NavSection } from '../../lib/catalogue/navSections.ts'
import { composeMenuGroups, type MenuAction } from '../../lib/menu/items.ts'
import { chooseForOpenDesk } from '../../lib/services/addDocument.ts'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { useFilesPanelStore } from '../../lib/stores/filesPanel.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'

export function navAppMenuItems({ key, widgetKinds }: NavSection, open: () => void) {
  const { openBeside, openFloating } = useFilesPanelStore.getState()
  const ways: MenuAction[] =
    key === 'files'
      ? [
          { label: 'Open beside', icon: 'dock_to_right', onClick: openBeside },
          { label: 'Open floating', icon: 'picture_in_picture_alt', onClick: openFloating },
          { label: 'Open full screen', icon: 'open_in_full', onClick: () => useViewStore.getState().goOffice('files') },
        ]
      : [{ label: MENU.open.label, icon: 'open_in_new', onClick: open }]
  const kind = widgetKinds?.[0]
  return composeMenuGroups({ object: kind ? [...ways, addToDeskItem(() => chooseForOpenDesk(kind))] : ways })
}

export function addToDeskItem(add: () => unknown): MenuAction {
  const disabled = !openDeskId()
  return { label: MENU.addToThisDesk.label, icon: 'add_to_queue', onClick: add, disabled, ...(disabled && { hint: 'Open a desk first' }) }
}
