// The part of the share dialog that lets people work on a desk together.
import { useEffect, useMemo, useState } from 'react'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import type { DeskAccess } from '../../../../shared/service/sharing.ts'
import { api } from '../../lib/api/index.ts'
import { inviteMember } from '../../lib/cloud/organisations.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { PersonRow } from './PersonRow.tsx'
import styles from './people.module.css'
import { countPeople, inviteOf, type Permission, type PickedPerson } from './people.ts'
import { SharePeoplePicker } from './SharePeoplePicker.tsx'
import { readDeskAccess, removeDeskPerson, shareDeskLive } from './shareDesk.ts'

interface LiveDeskSharingSectionProps {
  rootId: string
  /** The room in which the desk lies. */
  room?: { id: string; title: string } | null
}

const domainOf = (email: string | null | undefined) => email?.split('@')[1]?.toLowerCase() ?? ''

/** People from outside have to be known to the organisation first. Whether that works never holds up the sharing. */
async function inviteGuests(people: readonly PickedPerson[]): Promise<void> {
  const { activeOrgId } = useOrgStore.getState()
  const { sessionToken, account, cachedEmail } = useAccountStore.getState()
  if (!sessionToken || isPersonalOrg(activeOrgId)) return
  const own = domainOf(account?.email ?? cachedEmail)
  const outside = people.filter(({ accountId, email }) => !accountId && email && domainOf(email) !== own)
  for (const { email = '' } of outside) await inviteMember(sessionToken, { orgId: activeOrgId, email, role: 'guest' }).catch(() => null)
  if (outside.length) await usePeopleStore.getState().load()
}

/** Null while nothing stays behind. */
function useStayingDocuments(rootId: string): string | null {
  const orgs = useOrgStore((state) => state.orgs)
  const [owners, setOwners] = useState<readonly string[]>([])
  useEffect(() => {
    let isCurrent = true
    api.workspaceSync.orgsOfDocumentsOn(rootId).then(
      (found) => isCurrent && setOwners(found),
      (error: unknown) => console.error('[sharing] the documents of the desk could not be read:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [rootId])
  if (!owners.length) return null
  const names = owners.map((id) => orgs.find((org) => org.id === id)?.name ?? 'your organisation').join(' and ')
  return `Documents of ${names} on this desk stay with the organisation: people from outside it do not get them.`
}

export function LiveDeskSharingSection({ rootId, room }: LiveDeskSharingSectionProps) {
  const token = useAccountStore((state) => state.sessionToken)
  const [access, setAccess] = useState<DeskAccess | null>(null)
  const [permission, setPermission] = useState<Permission>('edit')
  const [withRoom, setWithRoom] = useState(false)
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<string | null>(null)
  useEffect(() => {
    let isCurrent = true
    if (token) void readDeskAccess(token, rootId).then((read) => isCurrent && setAccess(read))
    return () => {
      isCurrent = false
    }
  }, [token, rootId])

  const staying = useStayingDocuments(rootId)
  const grants = access?.grants.filter(({ accountId }) => accountId !== access.owner) ?? []
  const pending = access?.pending ?? []
  // Whoever is to do more or less from now on, or gets the room as well, is added again.
  const leftOut = useMemo(() => {
    const hasAll = (one: { permission: Permission }) => !withRoom && one.permission === permission
    return {
      accounts: new Set([access?.owner ?? '', ...(access?.grants ?? []).filter(hasAll).map(({ accountId }) => accountId)]),
      emails: new Set((access?.pending ?? []).filter(hasAll).map(({ email }) => email.toLowerCase())),
    }
  }, [access, permission, withRoom])
  const share = async (people: readonly PickedPerson[]) => {
    setBusy(true)
    setMessage(null)
    try {
      await inviteGuests(people)
      const invites = people.map((person) => inviteOf(person, permission))
      const shared = await shareDeskLive(rootId, invites, permission)
      if (!shared.ok) {
        setMessage(shared.error || 'Could not share the desk.')
        return { ok: false }
      }
      const inRoom = withRoom && room ? await shareDeskLive(room.id, invites, permission) : null
      const more = inRoom ? (inRoom.ok ? ` Room "${room?.title}" too.` : ' The room could not be shared, so only this desk was.') : ''
      setAccess(shared.access)
      setMessage(`Shared with ${countPeople(people.length)}.${more}`)
      return { ok: true }
    } finally {
      setBusy(false)
    }
  }
  const remove = async (who: { accountId: string } | { email: string }) => {
    if (!token) return
    setBusy(true)
    const next = await removeDeskPerson(token, rootId, who)
    if (next) setAccess(next)
    setMessage(next ? null : 'The access could not be changed. Please try again.')
    setBusy(false)
  }
  return (
    <div className={styles.section} data-testid="desk-people">
      <h3>Live sharing (real-time)</h3>
      <p>Everyone you add sees each other's changes as they happen. Only the people listed can open it.</p>
      {staying && <p data-testid="staying-documents">{staying}</p>}
      {token ? (
        <SharePeoplePicker
          leftOut={leftOut}
          permission={permission}
          onPermission={setPermission}
          busy={busy}
          onShare={share}
          message={message}
          footer={
            room && (
              <Check
                checked={withRoom}
                onChange={setWithRoom}
                disabled={busy}
                label={
                  <>
                    Also share the room <b>{room.title}</b> and everything in it.
                  </>
                }
              />
            )
          }
        />
      ) : (
        <p>
          Sign in to work on it together. <Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>
        </p>
      )}
      {grants.length + pending.length > 0 && (
        <ul className={styles.people}>
          {grants.map(({ accountId, name, handle, email, permission: may }) => (
            <PersonRow
              key={accountId}
              name={name || handle || email || accountId}
              handle={handle || accountId}
              note={may === 'view' ? 'View only' : 'Can edit'}
              badge="live"
              removeLabel="Remove access"
              busy={busy}
              onRemove={() => void remove({ accountId })}
            />
          ))}
          {pending.map(({ email, permission: may }) => (
            <PersonRow
              key={email}
              name={email}
              handle={email}
              note={may === 'view' ? 'View only' : 'Can edit'}
              badge="granted"
              removeLabel="Revoke access"
              busy={busy}
              onRemove={() => void remove({ email })}
            />
          ))}
        </ul>
      )}
      {pending.length > 0 && (
        <p>
          Access is granted for these addresses. They will see it in their OmbrixInbox when they sign in with that email, and get the desk
          once they accept. No email is sent from here. Whoever has an account already and sees nothing still has to confirm that address:
          OmbrixDesk asks for it under Collaborations and sends the code again.
        </p>
      )}
    </div>
  )
}
