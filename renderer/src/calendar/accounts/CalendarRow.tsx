// One calendar: whether it shows, its colour, and where it reads and writes.
import type { CSSProperties } from 'react'
import type { CalendarProvider, ExternalCalendar } from '../../../../shared/records/calendar.ts'
import { api } from '../../lib/api/index.ts'
import { formatMoment } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useTimeBlockStore } from '../../lib/stores/timeBlocks.ts'
import styles from './CalendarAccountsSettings.module.css'
import { PALETTE } from './palette.ts'
import type { Settings } from './settings.ts'

const SOURCES: Record<CalendarProvider, string> = { internal: 'Ombrix', ics: 'Feed', google: 'Google', microsoft: 'Outlook' }
const count = (events: number) => `${events} ${events === 1 ? 'event' : 'events'}`

function stateOf({ provider, lastSyncError, lastSyncAt }: ExternalCalendar): string {
  if (lastSyncError) return ` · ${lastSyncError}`
  if (lastSyncAt) return ` · updated ${formatMoment(lastSyncAt)}`
  return provider === 'internal' ? '' : ' · never synced'
}

interface CalendarRowProps {
  calendar: ExternalCalendar
  calendars: readonly ExternalCalendar[]
  settings: Settings
}

export function CalendarRow({ calendar, calendars, settings }: CalendarRowProps) {
  const { id, provider, name, color, enabled, isDefault, syncMode, pushTargetId } = calendar
  const { busy, run, change } = settings
  const { update, remove, setDefaultInternal, sync, pushNow } = api.externalCalendars
  const isOwn = provider === 'internal'
  const shows = enabled ? 'Showing — click to hide' : 'Hidden — click to show'
  const refresh = () =>
    run(async () => {
      const { ok, events, error } = await sync(id)
      return ok ? { ok: `Refreshed — ${count(events)}.` } : { error: error ?? 'Sync failed.' }
    })
  const writeNow = () =>
    run(async () => {
      const { ok, created, updated, error } = await pushNow(id)
      if (!ok) return { error: error ?? 'Could not write to the linked calendar.' }
      return { ok: `Wrote ${created} new and updated ${updated} on the linked calendar.` }
    })
  const askAndRemove = async () => {
    const isSure = await askToConfirm({
      title: `Remove “${name}”?`,
      body: isOwn
        ? 'The time booked on it stays and moves to your default calendar.'
        : 'Its events disappear here. Nothing changes where it comes from, and you can add it again.',
      confirmLabel: 'Remove',
      danger: true,
    })
    if (isSure) await change(remove(id))
  }
  const target = syncMode === 'write' && pushTargetId ? pushTargetId : ''
  const linked = calendars.filter((one) => one.provider === 'google' || one.provider === 'microsoft')
  return (
    <li style={{ '--tint': color ?? PALETTE[0] } as CSSProperties} className="tinted">
      <div className={styles.calendar}>
        <button
          type="button"
          className={join(styles.dot, !enabled && styles.hollow)}
          aria-label={`${name}: ${shows}`}
          data-tip={shows}
          onClick={() => void change(update(id, { enabled: !enabled }))}
        />
        <div className={styles.name}>
          <b>
            {name}
            {isDefault && <span> · default</span>}
          </b>
          <small>
            {SOURCES[provider]}
            {stateOf(calendar)}
          </small>
        </div>
        {!isOwn && (
          <Button small disabled={busy} onClick={() => void refresh()}>
            Refresh now
          </Button>
        )}
        {isOwn && !isDefault && (
          <Button
            small
            data-tip="New blocks land on this calendar"
            onClick={() => void change(setDefaultInternal(id).then(useTimeBlockStore.getState().reload))}
          >
            Make default
          </Button>
        )}
        <IconButton
          small
          icon="delete"
          label={isDefault ? 'The default calendar cannot be removed' : 'Remove'}
          disabled={isDefault}
          onClick={() => void askAndRemove()}
        />
      </div>
      <div className={styles.below}>
        <div className={styles.swatches}>
          {PALETTE.map((swatch) => (
            <button
              key={swatch}
              type="button"
              className="tinted"
              style={{ '--tint': swatch } as CSSProperties}
              aria-pressed={swatch === color}
              aria-label={`Colour ${name} ${swatch}`}
              data-tip={`Colour this calendar ${swatch}`}
              onClick={() => void change(update(id, { color: swatch }))}
            />
          ))}
        </div>
        {provider === 'ics' && <small>One-way: a published feed cannot be written back to.</small>}
        {(provider === 'google' || provider === 'microsoft') && (
          <small>Two-way: events here are read, and Ombrix blocks can be written back.</small>
        )}
        {isOwn && (
          <div className={styles.write}>
            <SelectField
              aria-label={`Write ${name} out to`}
              value={target}
              options={[
                { value: '', label: 'Keep in Ombrix' },
                ...linked.map((one) => ({ value: one.id, label: `Write out to ${one.name}` })),
              ]}
              onChange={(next) =>
                void change(update(id, next ? { pushTargetId: next, syncMode: 'write' } : { pushTargetId: null, syncMode: 'read' }))
              }
            />
            {target && (
              <Button small disabled={busy} onClick={() => void writeNow()}>
                Write now
              </Button>
            )}
          </div>
        )}
      </div>
    </li>
  )
}
