// Everybody who can open a live document. Whoever is in it right now comes first and wears a ring.
import { useMemo } from 'react'
import type { LiveDocMeta } from '../../../../shared/service/liveDocuments.ts'
import { type LivePeople, useLivePeople } from '../../lib/documents/liveEditing.ts'
import { Avatar, colourOfPerson } from '../../lib/kit/Avatar.tsx'
import { join } from '../../lib/kit/join.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import styles from './LiveCollaboratorsStrip.module.css'

/**
 * The most faces shown. With eight people on the list, five get an avatar and the rest become
 * “+3”.
 */
const MOST = 5

export function LiveCollaboratorsStrip({ meta, people }: { meta: LiveDocMeta; people: LivePeople | undefined }) {
  const here = useLivePeople(people)
  const myId = useAccountStore((state) => state.account?.id)
  const list = useMemo(() => {
    // Presence is matched by name or handle, not by account id. The person's own badge counts as
    // editing without a match, since the strip belongs to a document they have open.
    const names = new Set(here.map(({ name }) => name))
    const badges = meta.members.map(({ accountId, name, handle }) => {
      const you = accountId === myId
      return { accountId, name: name || handle, colour: colourOfPerson(handle), you, editing: you || names.has(name) || names.has(handle) }
    })
    // In an organisation everybody could open it.
    const shown = meta.orgId ? badges.filter(({ editing }) => editing) : badges
    // true counts as 1 and false as 0, so those who are editing come first. The sort is stable and
    // keeps the order of the members within both groups. It works on an array made by map or
    // filter, so meta.members is not reordered.
    return shown.sort((a, b) => Number(b.editing) - Number(a.editing))
  }, [meta.members, meta.orgId, here, myId])
  // Nobody to show means no strip at all, not an empty frame.
  if (!list.length) return null
  return (
    <div className={styles.strip} data-tip="People with access" data-testid="live-collaborators">
      {list.slice(0, MOST).map(({ accountId, name, colour, you, editing }) => (
        <span
          key={accountId}
          className={join(styles.person, editing && styles.editing)}
          data-editing={editing || undefined}
          data-tip={`${name}${you ? ' (you)' : ''}${editing ? ' — editing now' : ''}`}
        >
          <Avatar name={name} colour={colour} named={false} />
        </span>
      ))}
      {list.length > MOST && <span className={styles.further}>+{list.length - MOST}</span>}
    </div>
  )
}
