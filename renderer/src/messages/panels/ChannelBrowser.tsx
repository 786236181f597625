// The channels of an organisation: join one, make one, and look after its AI members.
import { type FormEvent, useEffect, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import type { ChannelListing } from '../../../../shared/service/messages.ts'
import { type ListedOrganisation, listOrganisations } from '../../lib/cloud/accountService.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { noteChosen } from '../room/chosen.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { AiMemberSection, AiTeammatesSection } from './AiMembers.tsx'
import { PanelFrame } from './PanelFrame.tsx'
import { closeChatPanel } from './panelStore.ts'
import styles from './panels.module.css'

function useOrganisations() {
  const [orgs, setOrgs] = useState<readonly ListedOrganisation[] | 'loading' | 'failed'>('loading')
  useEffect(() => {
    const { token } = useMessagingStore.getState()
    if (!token) return setOrgs([])
    let isHere = true
    listOrganisations(token).then(
      (found) => isHere && setOrgs(found.filter((org) => !isPersonalOrg({ personal: false, ...org }))),
      () => isHere && setOrgs('failed'),
    )
    return () => {
      isHere = false
    }
  }, [])
  return orgs
}

/** Whoever has come into a channel wants to write in it. */
function goIn(): void {
  closeChatPanel()
  noteChosen()
}

function Channels({ orgId }: { orgId: string }) {
  const [channels, setChannels] = useState<readonly ChannelListing[] | null>(null)
  const [name, setName, forgetName] = useKeptWords(`new channel ${orgId}`, '')
  const [error, setError] = useState<string | null>(null)
  const { browseChannels, joinChannel, createChannel } = useMessagingStore.getState()
  useEffect(() => {
    let isHere = true
    setChannels(null)
    void browseChannels(orgId).then((found) => isHere && setChannels(found))
    return () => {
      isHere = false
    }
  }, [orgId, browseChannels])
  async function create(event: FormEvent): Promise<void> {
    event.preventDefault()
    const made = await createChannel(orgId, name)
    if (!made.ok) return setError(made.error)
    forgetName()
    goIn()
  }
  return (
    <>
      {!channels && <p>Loading channels…</p>}
      {channels?.length === 0 && <p>No channels yet. Create the first one below.</p>}
      {channels?.map(({ id, title, memberCount, isMember }) => (
        <article key={id} className={styles.line}>
          <span>
            # {title} <small>{counted(memberCount, 'member')}</small>
          </span>
          {isMember ? (
            <small>Joined</small>
          ) : (
            <Button small onClick={() => void joinChannel(id).then(goIn)}>
              Join
            </Button>
          )}
        </article>
      ))}
      <form className={styles.ask} onSubmit={(event) => void create(event)}>
        <span aria-hidden="true">#</span>
        <TextField
          aria-label="Name of the new channel"
          placeholder="new-channel-name"
          value={name}
          error={error}
          onChange={(text) => {
            setName(text)
            setError(null)
          }}
        />
        <Button type="submit" disabled={!name.trim()}>
          Create
        </Button>
      </form>
    </>
  )
}

export default function ChannelBrowser() {
  const orgs = useOrganisations()
  const [chosen, setChosen] = useState<string | null>(null)
  const list = Array.isArray(orgs) ? (orgs as readonly ListedOrganisation[]) : []
  const org = list.find(({ id }) => id === chosen) ?? list[0]
  const mayManage = org?.role === 'owner' || org?.role === 'admin'
  return (
    <PanelFrame title="Channels">
      {orgs === 'loading' && <p>Loading channels…</p>}
      {orgs === 'failed' && <p>Your organisations could not be read right now.</p>}
      {Array.isArray(orgs) && !org && (
        <p>You are not part of an organization yet. Channels live inside an organization, so create or join one first.</p>
      )}
      {list.length > 1 && org && (
        <SelectField
          aria-label="Organisation"
          value={org.id}
          options={list.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={setChosen}
        />
      )}
      {org && <Channels key={org.id} orgId={org.id} />}
      {org && mayManage && <AiMemberSection key={`member ${org.id}`} orgId={org.id} />}
      {org && mayManage && <AiTeammatesSection key={`teammates ${org.id}`} orgId={org.id} />}
    </PanelFrame>
  )
}
