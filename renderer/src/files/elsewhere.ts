// Files shows one workspace at a time. A folder of another would look empty here, and what is put into it would be seen in neither.
import { isSameOrg } from '../../../shared/organisation.ts'
import type { FileEntry } from '../../../shared/records/file.ts'
import { showNotice } from '../lib/notice/notices.ts'
import { useOrgStore } from '../lib/stores/organisations.ts'
import { useViewStore } from '../lib/view/viewStore.ts'

export const isElsewhere = ({ orgId }: FileEntry): boolean => orgId !== undefined && !isSameOrg(orgId, useOrgStore.getState().activeOrgId)

/** Says where it is, and leads there where the user may go. */
export function tellElsewhere({ id, name, orgId }: FileEntry): void {
  const { orgs, setActive } = useOrgStore.getState()
  const workspace = orgs.find((org) => isSameOrg(org.id, orgId))
  const show = async () => {
    if (!workspace) return
    await setActive(workspace.id)
    useViewStore.getState().goFiles({ entryId: id })
  }
  const where = workspace ? `the workspace “${workspace.name}”` : 'another workspace'
  showNotice(
    { text: `“${name}” is in ${where}.`, icon: 'apartment', ...(workspace && { action: { label: 'Show it there', run: show } }) },
    10_000,
  )
}
