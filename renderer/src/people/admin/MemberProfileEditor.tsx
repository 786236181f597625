// What the organisation says about one of its members: each field saves when it is left.
import { useId, useState } from 'react'
import type { MemberProfile, Office, OrgMember } from '../../../../shared/service/orgs.ts'
import { SelectField } from '../../lib/kit/Field.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { personName } from '../../lib/services/personName.ts'
import { PersonAvatar, renewPhoto } from '../PersonAvatar.tsx'
import styles from './admin.module.css'
import { SavedNumber, SavedText } from './SavedFields.tsx'

/**
 * The two ids say whose profile it is and cannot be changed; everything else is optional, so a
 * save carries just the field that was left.
 */
export type ProfilePatch = Partial<Omit<MemberProfile, 'orgId' | 'accountId'>>
interface Props {
  member: OrgMember
  /**
   * Undefined shows the loading line instead of the fields.
   */
  profile: MemberProfile | undefined
  offices: readonly Office[]
  /** Everybody else. */
  managers: readonly OrgMember[]
  onSave(patch: ProfilePatch): void
  /**
   * Returns a promise, unlike onSave, because the file input stays disabled until the upload has
   * ended.
   */
  onUploadPhoto(bytes: Uint8Array, mime: string): Promise<void>
}

/**
 * Encoding keeps an id inside its own path segment: “a/b” becomes “a%2Fb”. The result is also the
 * key under which the photo is cached, so showing and renewing a photo must both build it here.
 */
export const photoPath = (orgId: string, accountId: string) =>
  `/orgs/${encodeURIComponent(orgId)}/members/${encodeURIComponent(accountId)}/photo`

/**
 * The hooks stand before the early return, so their order holds when the profile arrives later. In
 * both selects an empty string means no choice and is saved as null.
 */
export function MemberProfileEditor({ member, profile, offices, managers, onSave, onUploadPhoto }: Props) {
  const [busy, setBusy] = useState(false)
  const id = useId()
  if (!profile) return <p className={styles.profile}>Loading profile…</p>
  const { orgId, accountId, title, department, officeId, managerAccountId, workStart, workEnd } = profile
  async function choose(file: File | undefined): Promise<void> {
    if (!file) return
    setBusy(true)
    try {
      await onUploadPhoto(new Uint8Array(await file.arrayBuffer()), file.type)
      // Has to follow the upload: it drops the cached photo and makes the avatars showing this
      // path fetch again, which any earlier would bring back the old picture.
      renewPhoto(photoPath(orgId, accountId))
    } catch {
      showNotice({ text: 'Photo upload failed.', icon: 'error' }, 8000)
    }
    // Reached after success and after a caught failure alike, so the input is usable again.
    setBusy(false)
  }
  return (
    <div className={styles.profile}>
      <div className={styles.photo}>
        <PersonAvatar seed={member.handle} name={personName(member)} size={72} photoUrl={photoPath(orgId, accountId)} />
        <label htmlFor={id}>{busy ? 'Sending…' : 'Photo'}</label>
        <input
          id={id}
          type="file"
          accept="image/png,image/jpeg,image/webp,image/gif"
          disabled={busy}
          onChange={(event) => {
            // Taken out before the input is emptied, since emptying it clears the file list too.
            const file = event.target.files?.[0]
            // Without this, choosing the same file a second time would fire no change event, and a
            // failed upload could not be repeated with it.
            event.target.value = ''
            void choose(file)
          }}
        />
      </div>
      <div className={styles.fields}>
        <SavedText label="Title" placeholder="e.g. Senior Engineer" value={title} onSave={(value) => onSave({ title: value })} />
        <SavedText label="Department" placeholder="e.g. Engineering" value={department} onSave={(value) => onSave({ department: value })} />
        <SelectField
          label="Office"
          value={officeId ?? ''}
          options={[{ value: '', label: '— none —' }, ...offices.map((office) => ({ value: office.id, label: office.name }))]}
          onChange={(value) => onSave({ officeId: value || null })}
        />
        <SelectField
          label="Reports to"
          value={managerAccountId ?? ''}
          options={[
            { value: '', label: '— no manager —' },
            ...managers.map((person) => ({ value: person.accountId, label: personName(person) })),
          ]}
          onChange={(value) => onSave({ managerAccountId: value || null })}
        />
        <div className={styles.wide}>
          <p>Personal hours</p>
          <div className={styles.hours}>
            <SavedNumber name="Start of the day" value={workStart} onSave={(value) => onSave({ workStart: value })} />
            to
            <SavedNumber name="End of the day" value={workEnd} onSave={(value) => onSave({ workEnd: value })} />
            <small>blank = inherit office, then company</small>
          </div>
        </div>
      </div>
    </div>
  )
}
