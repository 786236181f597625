// One office of an organisation: where it stands, its clock and its hours.
import type { Office } from '../../../../shared/service/orgs.ts'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import styles from './admin.module.css'
import { SavedNumber, SavedText } from './SavedFields.tsx'

export const OFFICE_KINDS = ['office', 'headquarters', 'studio', 'shop', 'warehouse', 'remote'] as const
/**
 * Raises the first letter and leaves the rest: “studio” becomes “Studio”, and an empty word stays
 * empty.
 */
const inCapitals = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

interface Props {
  office: Office
  mayAdminister: boolean
  /**
   * Handed on to the name field alone, to mark an office that was just added.
   */
  isNew: boolean
  /**
   * Each field sends a patch with itself alone, so saving one does not overwrite the others.
   */
  onSave(patch: Partial<Omit<Office, 'id'>>): void
  onDelete(): void
}

/**
 * Without the right to administer it shows one line of text and no inputs. In the editable form an
 * emptied name is not saved, and an emptied time zone is saved as 0, while the other number fields
 * pass null on.
 */
export function OfficeEditor({ office, mayAdminister, isNew, onSave, onDelete }: Props) {
  const { name, kind, city, lat, lng, tzOffsetMin, workStart, workEnd } = office
  if (!mayAdminister) {
    return (
      <p className={styles.office}>
        <b>{name}</b>{' '}
        <small>
          {inCapitals(kind)}
          {city && ` · ${city}`}
        </small>
      </p>
    )
  }
  // The stored kind may be one the list lacks. It is then added at the end, so that the select has
  // an option for its current value: a kind “lab” gives seven options instead of six.
  const kinds = OFFICE_KINDS.some((known) => known === kind) ? OFFICE_KINDS : [...OFFICE_KINDS, kind]
  return (
    <div className={styles.office}>
      <div className={styles.officeHead}>
        <SavedText name="Name of the office" isNew={isNew} value={name} onSave={(value) => value && onSave({ name: value })} />
        <SelectField
          aria-label="Kind"
          value={kind}
          options={kinds.map((value) => ({ value, label: inCapitals(value) }))}
          onChange={(value) => onSave({ kind: value })}
        />
        <IconButton icon="delete" label="Delete office" onClick={onDelete} />
      </div>
      <div className={styles.officeFields}>
        <SavedText label="City" value={city} onSave={(value) => onSave({ city: value })} />
        <SavedNumber label="lat" value={lat} onSave={(value) => onSave({ lat: value })} />
        <SavedNumber label="lng" value={lng} onSave={(value) => onSave({ lng: value })} />
        <SavedNumber label="tz min" placeholder="0" value={tzOffsetMin} onSave={(value) => onSave({ tzOffsetMin: value ?? 0 })} />
        <SavedNumber label="hours" name="Start of the day" value={workStart} onSave={(value) => onSave({ workStart: value })} />
        <SavedNumber label="to" name="End of the day" value={workEnd} onSave={(value) => onSave({ workEnd: value })} />
      </div>
    </div>
  )
}
