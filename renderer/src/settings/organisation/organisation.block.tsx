import { useEffect, useState } from 'react'
import { type ListedOrganisation, listOrganisations } from '../../lib/cloud/accountService.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { closeSettings } from '../panel/panelStore.ts'
import { Buttons, Group, Note, SettingRow } from '../panel/pieces.tsx'

type Loaded = ListedOrganisation[] | 'loading' | 'failed'
const inCapitals = (role: string) => role.charAt(0).toUpperCase() + role.slice(1)

function useOrganisations(): Loaded {
  const token = useAccountStore((state) => state.sessionToken)
  const [loaded, setLoaded] = useState<Loaded>('loading')
  useEffect(() => {
    if (!token) return setLoaded([])
    let isWanted = true
    setLoaded('loading')
    listOrganisations(token).then(
      (orgs) => isWanted && setLoaded(orgs),
      () => isWanted && setLoaded('failed'),
    )
    return () => {
      isWanted = false
    }
  }, [token])
  return loaded
}

function OrganisationSettings() {
  const loaded = useOrganisations()
  const manage = () => {
    closeSettings()
    useViewStore.getState().goOrg()
  }
  const shared = Array.isArray(loaded) ? loaded.find(({ personal }) => !personal) : undefined
  const { memberCount = 0, role } = shared ?? {}
  const members = `${memberCount} ${memberCount === 1 ? 'member' : 'members'}`
  return (
    <Group title="Organisation" testId="organisation">
      {loaded === 'loading' && <Note>Loading your organisation…</Note>}
      {loaded === 'failed' && <Note>Could not load your organisation right now.</Note>}
      {shared && (
        <SettingRow label={shared.name} description={role ? `${members} · ${inCapitals(role)}` : members}>
          <SymbolIcon name="apartment" />
        </SettingRow>
      )}
      {Array.isArray(loaded) && !shared && <Note>You are not part of an organisation yet.</Note>}
      <Buttons>
        <Button onClick={manage}>Manage organisation</Button>
      </Buttons>
    </Group>
  )
}

export const block: SettingsBlock = { section: 'organisation', order: 10, component: OrganisationSettings }
