import { useEffect, useState } from 'react'
import { ContextMenuPopup } from './ContextMenuPopup.tsx'
import { closeMenu, dropMenu, type OpenMenu, useOpenMenu } from './openMenu.ts'

export default function OpenedMenu() {
  const { menu, count } = useOpenMenu()
  return menu && <Shown key={count} {...menu} />
}

function Shown({ isLate: askLate, onClosed, refocus, ...shown }: OpenMenu) {
  // The code of the first one may come when somebody has long gone on: the letters they write would choose in it.
  const [isLate] = useState(askLate)
  useEffect(() => {
    if (isLate) dropMenu()
  }, [isLate])
  return isLate ? null : <ContextMenuPopup {...shown} onClose={closeMenu} />
}
