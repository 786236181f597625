import type { ConnectedApp } from '../../../../shared/records/connectedApp.ts'
import type { GuestPane } from '../../lib/guests/panes.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useVaultStore } from '../../lib/stores/vault.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { autofillFromVault } from './autofill.ts'

const tell = (text: string) => showNotice({ text, icon: 'warning' }, 6000)

/** At the user's press; what stands in its way is said. */
export async function fillSignIn({ title, url, vaultEntryId }: ConnectedApp, guest: GuestPane | null): Promise<void> {
  await useVaultStore.getState().refreshMeta()
  const { unlocked, entries } = useVaultStore.getState()
  if (!unlocked) {
    const action = { label: 'Unlock', run: () => useViewStore.getState().goVault() }
    return showNotice({ text: 'OmbrixVault is locked.', icon: 'lock', action }, 8000)
  }
  const entry = entries.find(({ id }) => id === vaultEntryId)
  if (!entry) return tell(`The vault entry for ${title} is gone. Choose another one.`)
  if (!(await autofillFromVault(guest, entry, url))) tell('This page has no empty sign-in form of the site.')
}

/** After a page has loaded; it says nothing, since nobody asked. */
export async function fillByItself({ url, vaultEntryId, autofillEnabled }: ConnectedApp, guest: GuestPane | null): Promise<void> {
  if (!autofillEnabled || vaultEntryId === null) return
  await useVaultStore
    .getState()
    .refreshMeta()
    .catch(() => {})
  const { unlocked, entries } = useVaultStore.getState()
  const entry = unlocked && entries.find(({ id }) => id === vaultEntryId)
  if (entry) await autofillFromVault(guest, entry, url)
}
