// The menu that the core opens at a point of the window.
import { ContextMenuPopup } from '../menu/ContextMenuPopup.tsx'
import { useAsked } from './asked.ts'
import { toMenuItems } from './menuItems.ts'

export default function SystemMenu() {
  const menu = useAsked((asked) => asked.menu)
  if (!menu) return null
  const { entries, at } = menu.wanted
  return (
    <ContextMenuPopup
      key={`${at.x} ${at.y}`}
      {...at}
      items={toMenuItems(entries, menu.answer)}
      testid="system-menu"
      // The menu closes just before the chosen row runs, and the first answer counts.
      onClose={() => queueMicrotask(() => menu.answer(null))}
    />
  )
}
