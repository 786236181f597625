// One member of an organisation; the profile opens in its place.
import type { MemberProfile, Office, OrgMember, OrgRole } from '../../../../shared/service/orgs.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { personName } from '../../lib/services/personName.ts'
import { usePresenceStore } from '../../lib/stores/presence.ts'
import { PersonAvatar } from '../PersonAvatar.tsx'
import styles from './admin.module.css'
import { MemberProfileEditor, type ProfilePatch, photoPath } from './MemberProfileEditor.tsx'

/**
 * The check against OrgRole catches a misspelt role, while the literal types are kept, so the
 * select's value fits onRole without a cast.
 */
const ROLES = ['owner', 'admin', 'member', 'guest'] as const satisfies readonly OrgRole[]
/**
 * Takes any string, and serves the invitations and the role question as well as this row.
 */
export const roleName = (role: string): string => role.charAt(0).toUpperCase() + role.slice(1)

interface Props {
  member: OrgMember
  /**
   * While undefined, the row shows initials instead of a photo and the handle instead of title and
   * office.
   */
  profile: MemberProfile | undefined
  offices: readonly Office[]
  /**
   * Everybody, this member included; the row leaves them out when it offers managers, so nobody
   * can be set to report to themselves.
   */
  members: readonly OrgMember[]
  isSelf: boolean
  mayAdminister: boolean
  isOpen: boolean
  onToggle(): void
  onRole(role: OrgRole): void
  onRemove(): void
  onSave(patch: ProfilePatch): void
  onUploadPhoto(bytes: Uint8Array, mime: string): Promise<void>
}

export function OrgMemberRow(props: Props) {
  const { member, profile, offices, members, isSelf, mayAdminister, isOpen, onToggle, onRole, onRemove, onSave, onUploadPhoto } = props
  const { accountId, handle, role } = member
  // Undefined for a peer the store does not know, which the avatar below shows as offline.
  const peer = usePresenceStore((state) => state.peers[accountId]?.status)
  // One's own status is kept apart from the peers, so the row for oneself reads it from here.
  const own = usePresenceStore((state) => state.myStatus)
  // Covers the profile and the Leave or Remove button. The role select asks for mayAdminister
  // alone, so members can edit themselves without raising their own role.
  const mayEdit = mayAdminister || isSelf
  // Undefined without a profile, without an office, or when the office is gone from the list. The
  // line under the name skips what is missing: “Potter” and “Kiln Street” give “Potter · Kiln
  // Street”, an office alone gives “Kiln Street”, and neither gives the handle.
  const office = offices.find(({ id }) => id === profile?.officeId)?.name
  return (
    <li className={join(styles.member, isOpen && styles.open)}>
      <div className={styles.line}>
        <PersonAvatar
          seed={handle}
          name={personName(member)}
          size={30}
          photoUrl={profile ? photoPath(profile.orgId, accountId) : null}
          status={isSelf ? own : (peer ?? 'offline')}
        />
        <span className={styles.words}>
          <b>
            {personName(member)}
            {isSelf && ' (you)'}
          </b>
          <small>{[profile?.title, office].filter(Boolean).join(' · ') || `@${handle}`}</small>
        </span>
        {mayAdminister ? (
          <SelectField
            aria-label={`Role of ${personName(member)}`}
            className={styles.role}
            value={role}
            options={ROLES.map((value) => ({ value, label: roleName(value) }))}
            onChange={onRole}
          />
        ) : (
          <span className={styles.quiet}>{roleName(role)}</span>
        )}
        {mayEdit && (
          <Button small tone="plain" onClick={onRemove}>
            {isSelf ? 'Leave' : 'Remove'}
          </Button>
        )}
        {mayEdit && (
          <IconButton icon={isOpen ? 'expand_less' : 'expand_more'} label="Edit profile" aria-expanded={isOpen} onClick={onToggle} />
        )}
      </div>
      {isOpen && (
        <MemberProfileEditor
          {...{ member, profile, offices, onSave, onUploadPhoto }}
          managers={members.filter((one) => one.accountId !== accountId)}
        />
      )}
    </li>
  )
}
