// What happens by itself after each meeting of a series. It holds at once, for all of them.
import { useEffect, useState } from 'react'
import type { SeriesPrefs } from '../../../../shared/meetings/records.ts'
import { api } from '../../lib/api/index.ts'
import { Switch } from '../../lib/kit/Check.tsx'
import styles from './BlockEditorDialog.module.css'

const CHOICES = [
  { key: 'briefs', label: 'Put the brief of this series in Focus' },
  { key: 'shareBriefs', label: 'Send the brief of this series to its attendees' },
  { key: 'followBriefs', label: 'Follow the briefs that others send of it' },
] as const satisfies { key: keyof SeriesPrefs; label: string }[]

export function SeriesPreferences({ seriesId }: { seriesId: string }) {
  const [prefs, setPrefs] = useState<SeriesPrefs | null>(null)
  const [fault, setFault] = useState('')
  useEffect(() => {
    let wanted = true
    api.meetings.getSeriesPrefs(seriesId).then(
      (found) => wanted && setPrefs(found),
      () => wanted && setFault('What happens after these meetings could not be read.'),
    )
    return () => {
      wanted = false
    }
  }, [seriesId])
  const change = async (key: keyof SeriesPrefs, on: boolean) => {
    setFault('')
    try {
      setPrefs(await api.meetings.setSeriesPrefs(seriesId, { [key]: on }))
    } catch (error) {
      console.error('[calendar] the choices of a series could not be changed:', error)
      setFault('This could not be changed.')
    }
  }
  if (!prefs && !fault) return null
  return (
    <fieldset className={styles.after}>
      <legend>After each meeting of the series</legend>
      {prefs &&
        CHOICES.map(({ key, label }) => (
          <Switch key={key} label={label} checked={prefs[key] === true} onChange={(on) => void change(key, on)} />
        ))}
      {fault && (
        <p className={styles.error} role="alert">
          {fault}
        </p>
      )}
    </fieldset>
  )
}
