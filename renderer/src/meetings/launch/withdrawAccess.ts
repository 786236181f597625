// When a meeting is over, its guests lose what they were given for it. Whatever fails is tried again at the next start.
import type { AccessAfter } from '../../../../shared/meetings/access.ts'
import { api } from '../../lib/api/index.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useAccountStore } from '../../lib/stores/account.ts'

async function withdraw(access: AccessAfter, token: string): Promise<boolean> {
  const sharing = await import('../../sharing/index.ts')
  if (access.kind === 'link') {
    const { refresh, loaded } = sharing.useShareLinkStore.getState()
    if (!loaded) await refresh()
    const { revoke, setScope } = sharing.useShareLinkStore.getState()
    if (access.after === 'revoke') return revoke(access.id)
    await setScope(access.id, 'view')
    return true
  }
  if (access.kind === 'live') {
    const { removeLiveDocMember, setLiveDocMemberRole } = await import('../../liveDocuments/index.ts')
    const change = (accountId: string) =>
      access.after === 'revoke'
        ? removeLiveDocMember(token, access.id, accountId)
        : setLiveDocMemberRole(token, access.id, accountId, 'viewer')
    return (await Promise.all(access.accountIds.map(change))).every(Boolean)
  }
  const people = [...access.accountIds.map((accountId) => ({ accountId })), ...access.emails.map((email) => ({ email }))]
  if (access.after === 'downgrade-view') {
    const invites = people.map((who) => ({ ...who, permission: 'view' as const }))
    return (await sharing.shareDeskLive(access.id, invites, 'view')).ok
  }
  for (const who of people) if (!(await sharing.removeDeskPerson(token, access.id, who))) return false
  return true
}

let running: Promise<void> = Promise.resolve()

export function withdrawMeetingAccess(): Promise<void> {
  running = running.then(async () => {
    const waiting = await api.meetings.accessToWithdraw()
    const { sessionToken } = useAccountStore.getState()
    const left: string[] = []
    for (const access of waiting) {
      const isDone = sessionToken !== null && (await withdraw(access, sessionToken).catch(() => false))
      if (isDone) await api.meetings.forgetAccess(access)
      else left.push(access.title || 'an item')
    }
    if (!left.length) return
    const text = `The guests of your meeting still have access to ${[...new Set(left)].join(', ')}. It is taken back at the next start, or by hand under “Share”.`
    showNotice({ text, icon: 'warning' }, 15_000)
  })
  running = running.catch((fault: unknown) => console.error('[meetings] access could not be taken back:', fault))
  return running
}
