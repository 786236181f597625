// What the vault adds to the header of a connected application: filling in its sign-in, and choosing which one.
import { useRef, useState } from 'react'
import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ConnectedAppAutofillMenu } from './ConnectedAppAutofillMenu.tsx'
import { fillSignIn } from './fillSignIn.ts'

export function VaultButtons({ app, guest }: { app: ConnectedApp; guest: () => GuestPane | null }) {
  const anchor = useRef<HTMLSpanElement>(null)
  const [open, setOpen] = useState(false)
  const bound = app.vaultEntryId !== null
  return (
    <>
      {bound && app.autofillEnabled && (
        <IconButton icon="login" label="Fill in your sign-in from OmbrixVault" onClick={() => void fillSignIn(app, guest())} />
      )}
      <span ref={anchor}>
        <IconButton
          icon={bound ? 'key' : 'key_off'}
          label={bound ? 'OmbrixVault binding — auto-fill enabled' : 'Bind vault credentials for auto-fill'}
          aria-expanded={open}
          onClick={() => setOpen(!open)}
        />
      </span>
      {open && <ConnectedAppAutofillMenu app={app} anchor={anchor} onClose={() => setOpen(false)} />}
    </>
  )
}
