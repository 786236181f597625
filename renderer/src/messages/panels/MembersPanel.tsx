// Who is in a channel.
import { type FormEvent, useState } from 'react'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { sendLine } from '../../lib/kit/sendLine.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { memberName } from '../names.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { PanelFrame } from './PanelFrame.tsx'
import styles from './panels.module.css'

export default function MembersPanel({ conversationId }: { conversationId: string }) {
  const conversation = useMessagingStore((state) => state.conversations).find(({ id }) => id === conversationId)
  const myId = useAccountStore(({ account }) => account?.id)
  const [handle, setHandle] = useState('')
  const [error, setError] = useState<string | null>(null)
  const { addMemberByHandle, removeMember } = useMessagingStore.getState()
  if (!conversation) return null
  async function add(event: FormEvent): Promise<void> {
    event.preventDefault()
    await sendLine(handle, setHandle, async () => {
      const added = await addMemberByHandle(conversationId, handle)
      setError(added.ok ? null : added.error)
      return added.ok
    })
  }
  return (
    <PanelFrame title={`People in ${conversation.title}`}>
      <form className={styles.ask} onSubmit={(event) => void add(event)}>
        <TextField
          aria-label="Handle"
          placeholder="Add somebody by their handle"
          spellCheck={false}
          value={handle}
          error={error}
          onChange={(text) => {
            setHandle(text)
            setError(null)
          }}
        />
        <Button type="submit" disabled={!handle.trim()}>
          Add
        </Button>
      </form>
      {conversation.members.map((member) => (
        <article key={member.accountId} className={styles.line}>
          <Avatar name={memberName(member)} colour={colourOfPerson(member.handle)} named={false} />
          <span>
            {memberName(member)}
            {member.accountId === myId && ' (you)'} <small>@{member.handle}</small>
          </span>
          {conversation.mayManage && !member.bot && member.accountId !== myId && (
            <Button small tone="plain" onClick={() => void removeMember(conversationId, member.accountId)}>
              Remove
            </Button>
          )}
        </article>
      ))}
    </PanelFrame>
  )
}
