// The members of an organisation, its guests and its offices.
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { OrganisationAnswer, OrgMember, OrgRole } from '../../../../shared/service/orgs.ts'
import {
  changeMemberRole,
  changeOffice,
  createOffice,
  createOrganisation,
  type Done,
  deleteOffice,
  readOrganisation,
  removeMember,
  updateMemberProfile,
  uploadMemberPhoto,
  withdrawInvitation,
} from '../../lib/cloud/organisations.ts'
import { typeIntoNext } from '../../lib/earlyKeys.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { sendLine } from '../../lib/kit/sendLine.ts'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { askForText, askToConfirm } from '../../lib/prompt/prompts.ts'
import { personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useSignInPromptStore } from '../../lib/stores/signInPrompt.ts'
import { usePeopleNews } from '../usePeopleNews.ts'
import { useRealOrganisations } from '../useRealOrganisations.ts'
import styles from './admin.module.css'
import { CopyButton } from './CopyButton.tsx'
import { type InviteRole, inviteToOrganisation } from './invite.ts'
import { OfficeEditor } from './OfficeEditor.tsx'
import { OrgMemberRow, roleName } from './OrgMemberRow.tsx'

/**
 * Reads one organisation and reads it again on news about it. The answer is either the data or a
 * word for its state; load is handed out so that changes can refresh it.
 */
function useOrganisation(token: string | null, orgId: string | null) {
  const [answer, setAnswer] = useState<OrganisationAnswer | 'loading' | 'failed'>('loading')
  // Number of the latest read, kept in a ref because it must outlast renders without causing one.
  const newest = useRef(0)
  const load = useCallback(async () => {
    // Counted before the check below, so that signing out or losing the organisation also outdates
    // a read under way. If A is read as 1 and B as 2, a late answer for A finds 2 and is dropped.
    const own = ++newest.current
    if (!token || !orgId) return
    const read = await readOrganisation(token, orgId)
    // A failed read keeps the data on screen if it belongs to the same organisation; “failed”
    // appears just when there is nothing of it to show.
    if (newest.current === own) setAnswer((before) => read ?? (typeof before === 'object' && before.org.id === orgId ? before : 'failed'))
  }, [token, orgId])
  // load changes with the token or the organisation, so this runs on a switch and clears the
  // previous data first. With either missing, the answer stays “loading”.
  useEffect(() => {
    setAnswer('loading')
    void load()
  }, [load])
  // Goes round the effect above, so the page stays visible while it is refreshed.
  usePeopleNews(orgId, () => void load())
  return { answer, load }
}

interface FormProps {
  token: string
  org: OrganisationAnswer['org']
  /**
   * isDone decides whether the lists are read again; the notice is shown either way.
   */
  onDone(notice: string, isDone: boolean): void
}
function InviteForm({ token, org, onDone }: FormProps) {
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<InviteRole>('member')
  const [busy, setBusy] = useState(false)
  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (busy) return
    setBusy(true)
    // The callback uses the address of this render, so emptying the field meanwhile does not
    // change what is sent. Its result tells sendLine whether the invitation went out.
    await sendLine(email, setEmail, async () => {
      const done = await inviteToOrganisation({ token, org, email, role })
      setBusy(false)
      // Without a result there is nothing to tell, and the line below counts it as not sent.
      if (done) onDone(done.notice, done.ok)
      return !!done?.ok
    })
  }
  return (
    <form className={styles.invite} onSubmit={(event) => void submit(event)}>
      <TextField type="email" autoFocus aria-label="E-mail address" placeholder="name@example.com" value={email} onChange={setEmail} />
      <SelectField
        aria-label="Role"
        value={role}
        options={[
          { value: 'member', label: 'Member' },
          { value: 'guest', label: 'Guest' },
        ]}
        onChange={setRole}
      />
      <Button type="submit" tone="primary" disabled={busy || !email.includes('@')}>
        Invite
      </Button>
    </form>
  )
}

interface DetailsProps {
  token: string
  answer: OrganisationAnswer
  isInviting: boolean
  reload(): Promise<void>
  /**
   * Takes the place of reload after leaving, because the list of organisations has changed and not
   * just this one.
   */
  onLeft(): Promise<void>
}

/**
 * Shows one organisation and carries out its changes. It is keyed by the organisation's id, so a
 * switch starts it afresh and no open profile or notice carries over.
 */
function Details({ token, answer, isInviting, reload, onLeft }: DetailsProps) {
  const { org, members, profiles, offices, invited } = answer
  const myId = useAccountStore(({ account }) => account?.id)
  // A single id, so opening one profile closes another.
  const [openId, setOpenId] = useState<string | null>(null)
  const [newId, setNewId] = useState<string | null>(null)
  // Shared by the invitations and all changes below; a later message replaces an earlier one, and
  // null hides the line.
  const [notice, setNotice] = useState<string | null>(null)
  const mayAdminister = org.role === 'owner' || org.role === 'admin'

  // The common path for changes: wait for the answer, show or clear the notice, then read the
  // organisation again. The request has already begun when its promise is passed in.
  async function run(work: Promise<Done>, otherwise = 'This could not be changed.'): Promise<boolean> {
    const done = await work
    setNotice(done.ok ? null : done.error || otherwise)
    // Also after a refusal, so that the page returns to what the server holds. The notice is set
    // before it and does not wait for the reading.
    await reload()
    return done.ok
  }
  // Serves both leaving and removing somebody else. It does not use run, which would read this
  // organisation again even after one has left it.
  async function remove(member: OrgMember): Promise<void> {
    const isSelf = member.accountId === myId
    const name = personName(member)
    const agreed = await askToConfirm({
      title: isSelf ? `Leave ${org.name}?` : `Remove ${name} from ${org.name}?`,
      body: isSelf
        ? 'Its shared desks, documents and channels are no longer open to you. Somebody has to invite you to come back.'
        : 'Its shared desks, documents and channels are no longer open to them. What they wrote stays.',
      confirmLabel: isSelf ? 'Leave organisation' : 'Remove member',
      danger: true,
    })
    if (!agreed) return
    const done = await removeMember(token, org.id, member.accountId)
    if (!done.ok) return setNotice(done.error)
    if (isSelf) await onLeft()
    else await reload()
  }
  async function changeRole(member: OrgMember, role: OrgRole): Promise<void> {
    // Giving ownership and taking it away both ask first: admin to owner does, owner to member
    // does, member to admin is sent at once.
    const isOwner = role === 'owner' || member.role === 'owner'
    const agreed =
      !isOwner ||
      (await askToConfirm({ title: `Make ${personName(member)} ${roleName(role).toLowerCase()}?`, confirmLabel: 'Change role' }))
    if (agreed) await run(changeMemberRole(token, org.id, member.accountId, role))
  }
  // Settles after the organisation was read again, so the editor stays busy until then and renews
  // the photo last.
  async function upload(accountId: string, bytes: Uint8Array, mime: string): Promise<void> {
    await run(uploadMemberPhoto(token, org.id, accountId, { bytes, mime }), 'Photo upload failed.')
  }
  const addOffice = () => {
    // JavaScript counts the offset from local time to UTC, so the sign is turned: two hours ahead
    // of UTC reads -120 and is stored as 120.
    const tzOffsetMin = -new Date().getTimezoneOffset()
    const office = {
      name: 'New office',
      kind: 'office',
      city: null,
      lat: null,
      lng: null,
      tzOffsetMin,
      accent: null,
      workStart: null,
      workEnd: null,
    }
    // Who adds one types its name next.
    return typeIntoNext(async () => {
      const made = await createOffice(token, org.id, office)
      // Set before run reads the organisation, so the new office is already marked as new when its
      // editor first appears.
      if (made.ok) setNewId(made.id)
      // The creation has been awaited for its id, so its result is wrapped in a promise again to
      // get the usual notice and reading. A refusal becomes null for typeIntoNext.
      return (await run(Promise.resolve(made))) || null
    })
  }
  const removeOffice = async (id: string, name: string) => {
    const body = 'Its people stay in the organisation, without an office.'
    if (await askToConfirm({ title: `Delete the office “${name}”?`, body, confirmLabel: 'Delete office', danger: true }))
      await run(deleteOffice(token, org.id, id))
  }

  return (
    <>
      {isInviting && mayAdminister && (
        <InviteForm
          token={token}
          org={org}
          onDone={(words, isDone) => {
            setNotice(words)
            if (isDone) void reload()
          }}
        />
      )}
      {notice && (
        <p className={styles.notice} role="status">
          {notice}
        </p>
      )}
      <ul className={styles.members}>
        {members.map((member) => {
          // A member without a matching profile gets undefined, which the row accepts.
          const { accountId } = member
          return (
            <OrgMemberRow
              key={accountId}
              {...{ member, offices, members, mayAdminister }}
              profile={profiles.find((profile) => profile.accountId === accountId)}
              isSelf={accountId === myId}
              isOpen={accountId === openId}
              onToggle={() => setOpenId(accountId === openId ? null : accountId)}
              onRole={(role) => void changeRole(member, role)}
              onRemove={() => void remove(member)}
              onSave={(patch) => void run(updateMemberProfile(token, org.id, accountId, patch))}
              onUploadPhoto={(bytes, mime) => upload(accountId, bytes, mime)}
            />
          )
        })}
      </ul>
      {invited.length > 0 && (
        <section>
          <h2>Invited</h2>
          {invited.map(({ email, role }) => (
            <p key={email} className={styles.invited}>
              <span>{email}</span>
              <small>{roleName(role)}</small>
              <CopyButton text={email} />
              {mayAdminister && (
                <Button small tone="plain" onClick={() => void run(withdrawInvitation(token, org.id, email))}>
                  Take back
                </Button>
              )}
            </p>
          ))}
        </section>
      )}
      <section>
        <header className={styles.sectionHead}>
          <h2>Offices</h2>
          {mayAdminister && <IconButton icon="add" label="Add an office" onClick={() => void addOffice()} />}
        </header>
        {!offices.length && <p className={styles.quiet}>No offices yet. With one, people show on the map and with their local time.</p>}
        {offices.map((office) => (
          <OfficeEditor
            key={office.id}
            office={office}
            isNew={office.id === newId}
            mayAdminister={mayAdminister}
            onSave={(patch) => void run(changeOffice(token, org.id, office.id, patch))}
            onDelete={() => void removeOffice(office.id, office.name)}
          />
        ))}
      </section>
    </>
  )
}

/**
 * Chooses between four views: signed out, no organisation, still reading or failed, and the
 * details. The list of organisations supplies the chosen one, whose id then drives the reading of
 * its members and offices.
 */
export default function OrganisationAdmin() {
  const { token, orgs, isLoaded, failed, org, choose, reload } = useRealOrganisations()
  const { answer, load } = useOrganisation(token, org?.id ?? null)
  // Held here because the button sits in the page header while the form opens inside Details.
  const [isInviting, setInviting] = useState(false)
  // Taken without subscribing, as just the action is needed.
  const { load: loadOrgs } = useOrgStore.getState()

  async function create(): Promise<void> {
    const name = await askForText({ title: 'New organisation', placeholder: 'Its name', confirmLabel: 'Create' })
    // Stops on a cancelled question and on a name made of spaces.
    if (!token || !name?.trim()) return
    const made = await createOrganisation(token, name.trim())
    // The question serves as a plain message here, so its answer is dropped.
    if (!made.ok) return void (await askToConfirm({ title: 'It was not created', body: made.error, confirmLabel: 'OK' }))
    // Two lists hold the organisations, the one of this page and the one in the store. Both are
    // read again before the new one is chosen, so that it can be found.
    await Promise.all([reload(), loadOrgs()])
    choose(made.id)
  }
  // Comes first, since without a token nothing can be read; below it the token is known to be a
  // string.
  if (!token) {
    return (
      <div className={styles.alone}>
        <EmptyState
          icon="apartment"
          title="Work as an organisation"
          action={<Button onClick={() => useSignInPromptStore.getState().requestOpen()}>Sign in</Button>}
        >
          Sign in to create one and to invite your team.
        </EmptyState>
      </div>
    )
  }
  // Until the list has loaded, a missing organisation falls through to the page and its skeleton,
  // so “No organisation yet” does not flash up. A failed list offers another try instead of
  // creating one.
  if (isLoaded && !org) {
    return (
      <div className={styles.alone}>
        <EmptyState
          icon="apartment"
          title={failed ? 'Your organisations could not be read' : 'No organisation yet'}
          action={
            failed ? (
              <Button onClick={() => void reload()}>Try again</Button>
            ) : (
              <Button onClick={() => void create()}>Create an organisation</Button>
            )
          }
        >
          {failed ? 'They are safe on the server.' : 'An organisation shares desks, channels and a map of its people.'}
        </EmptyState>
      </div>
    )
  }
  // Leaves null for the two state words, so the checks below need not tell them apart.
  const details = typeof answer === 'object' ? answer : null
  // Taken from the details, so the Invite button waits for them. Details checks the role again,
  // which keeps an opened form from showing after a switch to an organisation one may not
  // administer.
  const mayAdminister = details?.org.role === 'owner' || details?.org.role === 'admin'
  return (
    <div className={styles.page} data-testid="organisation-admin">
      <PageHeader
        title={org?.name ?? 'Organisation'}
        subtitle={details ? `${counted(details.members.length, 'person', 'people')}, ${counted(details.offices.length, 'office')}` : ' '}
        actions={
          <>
            {orgs.length > 1 && org && (
              <SelectField
                aria-label="Organisation"
                value={org.id}
                options={orgs.map(({ id, name }) => ({ value: id, label: name }))}
                onChange={choose}
              />
            )}
            <Button tone="plain" icon="add" onClick={() => void create()}>
              New organisation
            </Button>
            {mayAdminister && (
              <Button icon="person_add" aria-expanded={isInviting} onClick={() => setInviting(!isInviting)}>
                Invite
              </Button>
            )}
          </>
        }
      />
      {answer === 'loading' && <Skeleton lines={4} />}
      {answer === 'failed' && (
        <EmptyState
          icon="cloud_off"
          title="This organisation could not be read"
          action={<Button onClick={() => void load()}>Try again</Button>}
        />
      )}
      {details && (
        <Details
          key={details.org.id}
          token={token}
          answer={details}
          isInviting={isInviting}
          reload={load}
          onLeft={async () => {
            // The left organisation has to go from both lists, as after creating one.
            await Promise.all([reload(), loadOrgs()])
          }}
        />
      )}
    </div>
  )
}
