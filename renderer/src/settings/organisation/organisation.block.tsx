import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, SettingRow } from '../panel/pieces.tsx'

function OrganisationSettings() {
  const shared = useOrgStore((state) => state.orgs.find((org) => !org.personal))
  const signedIn = useAccountStore((state) => state.account !== null)
  return (
    <Group title={shared ? 'Your organisation' : 'You are not part of an organisation yet.'} testId="organisation">
      {shared ? (
        <SettingRow label={shared.name}>
          <SymbolIcon name="apartment" />
        </SettingRow>
      ) : (
        !signedIn && (
          <Note>An organisation shares rooms and desks between people, and needs an account. Neither is part of this version yet.</Note>
        )
      )}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'organisation', order: 10, component: OrganisationSettings }
