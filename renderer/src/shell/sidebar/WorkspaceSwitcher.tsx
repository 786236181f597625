// The organisation the user works in, and the way to another one.
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { join } from '../../lib/kit/join.ts'
import { keepFocus } from '../../lib/kit/keepFocus.ts'
import { MenuLine, MenuRow, MenuSurface, MenuTitle } from '../../lib/kit/Menu.tsx'
import { moveFocus } from '../../lib/kit/moveFocus.ts'
import { Popover } from '../../lib/kit/Popover.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './WorkspaceSwitcher.module.css'

export function WorkspaceSwitcher({ rail = false }: { rail?: boolean }) {
  const [open, setOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  const sessionToken = useAccountStore((state) => state.sessionToken)
  const name = useOrgStore(({ orgs, activeOrgId }) => (orgs.find((org) => org.id === activeOrgId) ?? orgs[0])?.name ?? 'Personal')
  // biome-ignore lint/correctness/useExhaustiveDependencies: another session has other organisations
  useEffect(() => {
    useOrgStore
      .getState()
      .load()
      .catch((error) => console.warn('[organisations] could not be loaded', error))
  }, [sessionToken])

  const tip = `${name} — switch workspace`
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className={join(styles.trigger, rail && styles.rail, open && styles.open)}
        aria-haspopup="menu"
        aria-expanded={open}
        aria-label={tip}
        data-tip={open ? undefined : tip}
        onMouseDown={keepFocus}
        onClick={() => setOpen(!open)}
      >
        <span className={styles.mark}>
          <SymbolIcon name="apartment" size={14} />
        </span>
        {!rail && <span className={styles.name}>{name}</span>}
        {!rail && <SymbolIcon name="unfold_more" size={16} className={styles.turn} />}
      </button>
      {open && (
        <Popover anchor={trigger} onClose={() => setOpen(false)} gap={4} label="Workspace">
          <Workspaces onClose={() => setOpen(false)} />
        </Popover>
      )}
    </>
  )
}

const rows = '[role^="menuitem"]'

function Workspaces({ onClose }: { onClose: () => void }) {
  const { orgs, activeOrgId, setActive } = useOrgStore()
  const menu = useRef<HTMLDivElement>(null)
  useEffect(() => menu.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus(), [])
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => void moveFocus(event, rows)
  return (
    <MenuSurface ref={menu} className={styles.menu} aria-label="Workspace" onKeyDown={onKeyDown}>
      <MenuTitle>Workspace</MenuTitle>
      {orgs.map(({ id, name }) => (
        <MenuRow
          key={id}
          role="menuitemradio"
          aria-checked={id === activeOrgId}
          icon="apartment"
          label={name}
          end={id === activeOrgId && <SymbolIcon name="check" size={16} />}
          onClick={() => {
            onClose()
            void setActive(id)
          }}
        />
      ))}
      {hasScreen('organization') && (
        <>
          <MenuLine />
          <MenuRow
            icon="settings"
            label="Manage organisation"
            onClick={() => {
              onClose()
              useViewStore.getState().goOrg()
            }}
          />
        </>
      )}
    </MenuSurface>
  )
}
