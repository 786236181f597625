import { ContextMenuPopup } from './ContextMenuPopup.tsx'
import { closeMenu, useOpenMenu } from './openMenu.ts'

export default function OpenedMenu() {
  const { menu, count } = useOpenMenu()
  if (!menu) return null
  const { onClosed, ...shown } = menu
  return <ContextMenuPopup key={count} {...shown} onClose={closeMenu} />
}
