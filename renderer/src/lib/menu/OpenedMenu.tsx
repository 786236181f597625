import { useEffect, useState } from 'react'
import { isWritingOn } from '../writingOn.ts'
import { ContextMenuPopup } from './ContextMenuPopup.tsx'
import { closeMenu, type OpenMenu, useOpenMenu } from './openMenu.ts'

export default function OpenedMenu() {
  const { menu, count } = useOpenMenu()
  return menu && <Shown key={count} {...menu} />
}

function Shown({ press, onClosed, ...shown }: OpenMenu) {
  // The code of the first one may come when somebody has long gone on writing: the letters would choose in it.
  const [isLate] = useState(() => isWritingOn(press))
  useEffect(() => {
    if (isLate) closeMenu()
  }, [isLate])
  return isLate ? null : <ContextMenuPopup {...shown} onClose={closeMenu} />
}
