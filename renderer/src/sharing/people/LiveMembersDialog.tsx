// Who can open a live document, and what they may do there. Its owner lets people in and out.
import { useMemo, useState } from 'react'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { removeLiveDocMember, useDocCollabStore } from '../../liveDocuments/index.ts'
import { inviteAll } from './inviteToDocument.ts'
import { PersonRow } from './PersonRow.tsx'
import styles from './people.module.css'
import { countPeople, type Permission, type PickedPerson } from './people.ts'
import { SharePeoplePicker } from './SharePeoplePicker.tsx'

const ROLES = { owner: 'Owner', editor: 'Can edit', viewer: 'View only' }

interface Props {
  meta: LiveDocMeta
  onClose: () => void
  /** For its owner: takes it back from all of them. */
  onEnd?: (() => void) | undefined
}
export function LiveMembersDialog({ meta, onClose, onEnd }: Props) {
  const { members, pending, role } = meta
  const token = useAccountStore((state) => state.sessionToken)
  const myId = useAccountStore((state) => state.account?.id)
  const [permission, setPermission] = useState<Permission>('edit')
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<string | null>(null)
  const leftOut = useMemo(
    () => ({
      accounts: new Set(members.map(({ accountId }) => accountId)),
      emails: new Set([...members, ...pending].map(({ email }) => email.toLowerCase())),
    }),
    [members, pending],
  )
  const share = async (people: readonly PickedPerson[]) => {
    if (!token) return { ok: false }
    setBusy(true)
    setMessage(null)
    const { failed } = await inviteAll(token, meta.id, people, permission)
    await useDocCollabStore.getState().refresh()
    setBusy(false)
    setMessage(failed.length ? failed.join(' ') : `Shared with ${countPeople(people.length)}.`)
    return { ok: failed.length < people.length }
  }
  const remove = async (person: string) => {
    if (!token) return
    setBusy(true)
    setMessage((await removeLiveDocMember(token, meta.id, person)) ? null : 'This person could not be removed. Please try again.')
    await useDocCollabStore.getState().refresh()
    setBusy(false)
  }
  const isOwner = role === 'owner'
  return (
    <ModalDialog label="People with access" onClose={onClose} onlyFields testId="live-members">
      <DialogSurface title="People with access" width={460} corner={<IconButton icon="close" label="Close" small onClick={onClose} />}>
        <div className={styles.section}>
          {isOwner && (
            <SharePeoplePicker
              leftOut={leftOut}
              permission={permission}
              onPermission={setPermission}
              busy={busy}
              onShare={share}
              message={message}
            />
          )}
          <ul className={styles.people}>
            {members
              .toSorted((a, b) => Number(b.role === 'owner') - Number(a.role === 'owner'))
              .map((member) => {
                const isMe = member.accountId === myId
                const mayGo = member.role !== 'owner' && (isOwner || isMe)
                return (
                  <PersonRow
                    key={member.accountId}
                    name={`${member.name || member.handle}${isMe ? ' (you)' : ''}`}
                    handle={member.handle}
                    note={ROLES[member.role]}
                    removeLabel={isMe ? `Leave this ${meta.docType === 'folder' ? 'folder' : 'document'}` : 'Remove access'}
                    busy={busy}
                    onRemove={mayGo ? () => void remove(member.accountId) : undefined}
                  />
                )
              })}
            {pending.map(({ email, role: granted }) => (
              <PersonRow
                key={email}
                name={email}
                handle={email}
                note={ROLES[granted]}
                badge="granted"
                removeLabel="Revoke access"
                busy={busy}
                onRemove={isOwner ? () => void remove(email) : undefined}
              />
            ))}
          </ul>
          {pending.length > 0 && (
            <p>
              Access is granted for these addresses. They will see it when they sign in with that email. No email is sent from here. Whoever
              has an account already and sees nothing still has to confirm that address: OmbrixDesk asks for it under Collaborations and
              sends the code again.
            </p>
          )}
          {!isOwner && message && <p role="status">{message}</p>}
          {isOwner && onEnd && (
            <Button tone="plain" icon="group_off" disabled={busy} onClick={onEnd}>
              End sharing…
            </Button>
          )}
        </div>
      </DialogSurface>
    </ModalDialog>
  )
}
