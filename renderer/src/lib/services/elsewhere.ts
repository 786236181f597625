// Files shows one workspace at a time. A folder of another would look empty here, and what is put into it would be seen in neither.
import { isSameOrg } from '../../../../shared/organisation.ts'
import { showNotice } from '../notice/notices.ts'
import { useOrgStore } from '../stores/organisations.ts'

interface Placed {
  name: string
  orgId?: string | null
}

export const isElsewhere = ({ orgId }: Pick<Placed, 'orgId'>): boolean =>
  orgId !== undefined && !isSameOrg(orgId, useOrgStore.getState().activeOrgId)

/** Says where it is; `show` follows once that workspace is open, where the user may go there. */
export function tellElsewhere({ name, orgId }: Placed, show: () => void): void {
  const { orgs, setActive } = useOrgStore.getState()
  const workspace = orgs.find((org) => isSameOrg(org.id, orgId))
  const where = workspace ? `the workspace “${workspace.name}”` : 'another workspace'
  const action = workspace && { label: 'Show it there', run: () => setActive(workspace.id).then(show) }
  showNotice({ text: `“${name || 'Untitled'}” is in ${where}.`, icon: 'apartment', ...(action && { action }) }, 10_000)
}
