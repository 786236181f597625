/** What a member of the desk is called. */
export const memberName = (members: readonly { accountId: string; name?: string | null }[], accountId: string): string =>
  members.find((member) => member.accountId === accountId)?.name?.trim() || 'Someone'
