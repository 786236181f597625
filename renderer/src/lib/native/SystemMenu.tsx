// The menu that the core opens at a point of the window. A press elsewhere puts it away.
import { useAsked } from './asked.ts'
import { MenuList } from './MenuList.tsx'
import styles from './native.module.css'

export default function SystemMenu() {
  const menu = useAsked((asked) => asked.menu)
  if (!menu) return null
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape does the same from the keyboard */}
      <div
        className={styles.behind}
        onPointerDown={() => menu.answer(null)}
        onContextMenu={(event) => {
          event.preventDefault()
          menu.answer(null)
        }}
      />
      <MenuList entries={menu.wanted.entries} at={menu.wanted.at} choose={menu.answer} />
    </>
  )
}
